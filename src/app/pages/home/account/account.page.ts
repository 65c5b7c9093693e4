import { Component, computed, inject, signal, viewChild } from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonCard,
  IonCardContent,
  IonContent,
  IonHeader,
  IonIcon,
  IonInput,
  IonItem,
  IonLabel,
  IonList,
  IonTitle,
  IonToggle,
  IonToolbar,
  type ViewWillEnter,
} from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  build,
  cloudDownload,
  cloudUpload,
  informationCircle,
  key,
  logOut,
  people,
  refreshCircle,
  trash,
} from 'ionicons/icons';

import { environment } from '../../../../environments/environment';
import { DialogService } from '../../../components/dialog/dialog.service';
import { SelectComponent } from '../../../components/select/select.component';
import { Files } from '../../../platform/files';
import { Store } from '../../../platform/store';
import { DbService } from '../../../services/db/db.service';
import { LanguageService } from '../../../services/language/language.service';
import { onViewEntered } from '../../../services/screen/view-entered';
import { ServerConnection } from '../../../services/server/connection';
import { DEMO_USER } from '../../../services/server/demo-user';
import { type Account, UserService } from '../../../services/server/user';
import { ConfigurationService } from '../../../services/state/configuration.service';
import { ToolsService } from '../../../services/state/tools.service';
import { onUploadEnded } from '../../../services/transfer/upload/upload-ended';
import { Backups } from './backups/backups.service';
import { Restore } from './backups/restore.service';
import { resetDBdemo } from './demo/demo-reset';
import { AccountDownload } from './download/account-download.service';
import { lastidsupdaten } from './download/counters';
import { PrinterLayouts } from './printer/printer-layouts.service';
import { DschutzPageModal } from './privacy/dschutz.modal';
import { AccountProcess } from './process/account-process.service';
import { DeviceSettingsComponent } from './settings/device-settings.component';
import { LanguagePopoverPage } from './settings/language-popover.page';
import { SupportComponent } from './settings/support.component';
import { storeAccounts } from './sign-in/account-history';
import { CuserPageModal } from './sign-in/cuser.modal';
import { PasswordRenewal } from './sign-in/password-renewal.service';
import { SignIn } from './sign-in/sign-in.service';
import { SignOut } from './sign-out/sign-out.service';
import { type LeftWork, leftWork } from './unsent/left-photos';
import { UnsentNoticeComponent } from './unsent/unsent-notice.component';

addIcons({
  build,
  cloudDownload,
  cloudUpload,
  informationCircle,
  key,
  logOut,
  people,
  refreshCircle,
  trash,
});

/** The account on this device and what the user sets for the device. */
@Component({
  selector: 'app-account',
  imports: [
    DeviceSettingsComponent,
    IonButton,
    IonButtons,
    IonCard,
    IonCardContent,
    IonContent,
    IonHeader,
    IonIcon,
    IonInput,
    IonItem,
    IonLabel,
    IonList,
    IonTitle,
    IonToggle,
    IonToolbar,
    SelectComponent,
    SupportComponent,
    TranslatePipe,
    UnsentNoticeComponent,
  ],
  templateUrl: './account.page.html',
  styleUrl: './account.page.css',
})
export class AccountPage implements ViewWillEnter {
  private readonly backups = inject(Backups);
  private readonly configuration = inject(ConfigurationService);
  private readonly connection = inject(ServerConnection);
  private readonly db = inject(DbService);
  private readonly dialogs = inject(DialogService);
  private readonly download = inject(AccountDownload);
  private readonly files = inject(Files);
  private readonly process = inject(AccountProcess);
  private readonly renewal = inject(PasswordRenewal);
  private readonly restore = inject(Restore);
  private readonly signIn = inject(SignIn);
  private readonly signOut = inject(SignOut);
  private readonly store = inject(Store);
  private readonly users = inject(UserService);
  protected readonly language = inject(LanguageService);
  protected readonly printers = inject(PrinterLayouts);
  protected readonly tools = inject(ToolsService);

  private readonly content = viewChild.required(IonContent);

  protected readonly inprocess = this.process.inprocess;
  protected readonly surl = signal('https://');
  protected readonly sname = signal('');
  protected readonly spass = signal('');
  /** The form holds the demo account. */
  protected readonly demo = computed(() => this.sname() === DEMO_USER);
  /** Who is signed in; nobody has an empty name. */
  private readonly user = signal<Account>({ url: '', user: '' });
  protected readonly demoUser = computed(() => this.user().user === DEMO_USER);
  /** Those that were used here; nothing until they are read. */
  protected readonly accounts = signal<readonly Account[] | undefined>(undefined);
  /** The stored user could be read. */
  protected readonly DBActive = signal(true);
  /** Unsent work, which must not end up with another account. */
  protected readonly unsent = signal<LeftWork | undefined>(undefined);
  protected readonly gibesData = computed(() => !!this.unsent());
  /** The device has lost the data of the user in the form. */
  protected readonly lost = signal(false);
  protected readonly offersDemo = environment.demoUrl !== '';
  private demoDeleted = false;

  protected readonly support = computed(
    () => this.configuration.getConfvalue('issysadmin') === '1',
  );
  protected readonly incomplete = computed(
    () => this.surl().length <= 10 || !this.spass() || !this.sname(),
  );

  constructor() {
    // A text that the chosen language lacks is shown in English.
    inject(TranslateService).setFallbackLang('en');
    // the lists of unsent work lead back here
    onViewEntered(() => this.loaduserdaten(), 'app-tabs');
    onUploadEnded(() => this.loaduserdaten());
  }

  async ionViewWillEnter(): Promise<void> {
    await this.loaduserdaten();
    await this.renewLogin();
  }

  /** Whoever the server doesn't know any more types the password here and can go on. */
  private async renewLogin(): Promise<void> {
    if (this.tools.eingelogt() && this.connection.needsSignIn())
      await this.renewal.presentPrompt(this.user());
  }

  /** Shows who is signed in; what a signed-out user has typed stays. */
  protected async loaduserdaten(): Promise<void> {
    const { url, username, accounts } = await this.users.returnUser().catch((error) => {
      this.DBActive.set(false);
      throw error;
    });
    const lost = await this.users.lostUser();
    const unsent = username && !this.demoDeleted ? await leftWork(this.db) : undefined;
    this.DBActive.set(true);
    this.accounts.set(accounts);
    this.user.set({ url, user: username });
    this.tools.eingelogt.set(username !== '');
    this.unsent.set(unsent);
    this.lost.set(!!lost);
    if (username) this.fill(this.user());
    else if (lost && !this.sname()) this.fill(lost);
    await this.store.set('serverurl', lost?.url ?? url);
    await this.printers.loaddruckerkonfarray();
  }

  protected async saveUser(): Promise<void> {
    const typed = { url: this.surl(), user: this.sname(), password: this.spass() };
    let accepted = false;
    await this.process.run(async () => {
      accepted = await this.signIn.saveUser(typed, this.accounts() ?? []);
      if (!accepted) return;
      this.demoDeleted = false;
      await this.loaduserdaten();
    });
    if (accepted && (await this.download.herunterladenreal())) await this.refresh();
  }

  protected async downloaddatenbestand(): Promise<void> {
    if (await this.download.downloaddatenbestand()) await this.refresh();
    else await this.renewLogin();
  }

  protected async doShowBackups(): Promise<void> {
    if (await this.restore.doShowBackups()) await this.refresh();
  }

  /** After new data have come. */
  private async refresh(): Promise<void> {
    await this.loaduserdaten();
    if (!this.signIn.neuUser) return;
    this.signIn.neuUser = false;
    void this.openDschutzPageModal();
    await this.content().scrollToTop(500);
  }

  protected async backupsenden(): Promise<void> {
    if (!(await this.backups.backupsenden())) await this.renewLogin();
  }

  /** The form and the history of accounts stay until the page is entered again. */
  protected async resetconfirm(reset: 'logout' | 'resetdb'): Promise<void> {
    await this.signOut.resetconfirm(reset);
    if (this.tools.eingelogt()) return;
    this.user.set({ url: '', user: '' });
    this.unsent.set(undefined);
  }

  protected getnewpass(): Promise<void> {
    return this.renewal.changePassPrompt(this.user());
  }

  protected async openCuserPageModal(): Promise<void> {
    const choice = await this.dialogs.openDialog(CuserPageModal, { accounts: this.accounts() });
    if (choice?.action === 0) {
      this.accounts.set(choice.user);
      await storeAccounts(this.db, choice.user);
    } else if (choice) {
      this.fill(choice.user);
    }
  }

  protected async openDschutzPageModal(): Promise<void> {
    await this.dialogs.openDialog(DschutzPageModal);
  }

  protected async openLanguagePopover(): Promise<void> {
    await this.dialogs.openPopover(LanguagePopoverPage);
  }

  protected demofunction(on: boolean): void {
    const { demoUrl, demoPassword } = environment;
    if (on) this.fill({ url: demoUrl, user: DEMO_USER }, demoPassword);
    else this.fill({ url: 'https://', user: '' });
  }

  /** Offers the form again: the next sign-in takes away what is left of the demo. */
  protected async resetdemo(): Promise<void> {
    if (!(await this.process.run(() => resetDBdemo(this.db)))) return;
    this.demoDeleted = true;
    this.unsent.set(undefined);
    this.demofunction(false);
  }

  protected async lastidsupdaten(): Promise<void> {
    await this.db.transaction((tx) => lastidsupdaten(tx, this.files));
  }

  private fill({ url, user }: Account, password = ''): void {
    this.surl.set(url);
    this.sname.set(user);
    this.spass.set(password);
  }
}
