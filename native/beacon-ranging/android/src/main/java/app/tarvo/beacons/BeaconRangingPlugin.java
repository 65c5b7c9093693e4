package app.tarvo.beacons;

import android.Manifest;
import android.app.AlertDialog;
import android.content.Intent;
import android.os.Build;
import android.view.Window;
import android.view.WindowManager;
import com.getcapacitor.PermissionState;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;
import com.getcapacitor.annotation.Permission;
import com.getcapacitor.annotation.PermissionCallback;

/**
 * What the app's Bluetooth scan needs to hear beacons in the background: the permission for the location
 * at all times, without which Android hides them then, and a service that keeps the app awake.
 *
 * No device has tried it yet. Look above all at how long beacons are heard behind a locked screen.
 */
@CapacitorPlugin(
    name = "BeaconRanging",
    permissions = {
        @Permission(alias = BeaconRangingPlugin.IN_USE, strings = Manifest.permission.ACCESS_FINE_LOCATION),
        @Permission(alias = BeaconRangingPlugin.BACKGROUND, strings = Manifest.permission.ACCESS_BACKGROUND_LOCATION)
    }
)
public class BeaconRangingPlugin extends Plugin {

    static final String IN_USE = "inUse";
    static final String BACKGROUND = "background";

    /** The user has just read it, and the question for the location at all times follows. */
    private boolean explained;

    /**
     * Comes before the Bluetooth scan, which asks for the location in use: Google wants the text before the
     * first question. Whoever has refused for good is asked no more, and reads it no more.
     */
    @PluginMethod
    public void explainLocation(PluginCall call) {
        PermissionState inUse = getPermissionState(IN_USE);
        explained = asksForBackground() && inUse != PermissionState.GRANTED && inUse != PermissionState.DENIED;
        if (explained) {
            explain(call::resolve);
        } else {
            call.resolve();
        }
    }

    /** Asks once: Android shows a page of its settings for it. */
    @PluginMethod
    public void requestPermission(PluginCall call) {
        Runnable request = () -> requestPermissionForAlias(BACKGROUND, call, "answered");
        if (!asksForBackground()) {
            call.resolve();
        } else if (explained) {
            request.run();
        } else {
            explain(request);
        }
    }

    private boolean asksForBackground() {
        // up to Android 9 the location in use covers it
        return Build.VERSION.SDK_INT >= Build.VERSION_CODES.Q && getPermissionState(BACKGROUND) == PermissionState.PROMPT;
    }

    private void explain(Runnable next) {
        CharSequence app = getContext().getApplicationInfo().loadLabel(getContext().getPackageManager());
        getActivity().runOnUiThread(() ->
            new AlertDialog.Builder(getActivity())
                .setMessage(getActivity().getString(R.string.beacons_location, app))
                .setPositiveButton(android.R.string.ok, (dialog, button) -> next.run())
                .setCancelable(false)
                .show()
        );
    }

    @PermissionCallback
    private void answered(PluginCall call) {
        call.resolve();
    }

    /** For an app that is seen and listens by now. Called again, it renews the notice. */
    @PluginMethod
    public void stayAwake(PluginCall call) {
        Intent service = service()
            .putExtra(StayAwakeService.TITLE, call.getString("title"))
            .putExtra(StayAwakeService.TEXT, call.getString("text"))
            .putExtra(StayAwakeService.KIND, call.getString("kind"));
        try {
            // startForegroundService would be a promise: Android ends the app when it then refuses the service
            getContext().startService(service);
            call.resolve();
        } catch (IllegalStateException hidden) {
            call.reject(hidden.getMessage());
        }
    }

    @PluginMethod
    public void letSleep(PluginCall call) {
        getContext().stopService(service());
        call.resolve();
    }

    /** While something is on its way. */
    @PluginMethod
    public void keepScreenOn(PluginCall call) {
        boolean on = Boolean.TRUE.equals(call.getBoolean("on"));
        getActivity().runOnUiThread(() -> {
            Window window = getActivity().getWindow();
            if (on) {
                window.addFlags(WindowManager.LayoutParams.FLAG_KEEP_SCREEN_ON);
            } else {
                window.clearFlags(WindowManager.LayoutParams.FLAG_KEEP_SCREEN_ON);
            }
            call.resolve();
        });
    }

    /** Android can end the page and keep the process: nobody listens any more. */
    @Override
    protected void handleOnDestroy() {
        getContext().stopService(service());
    }

    private Intent service() {
        return new Intent(getContext(), StayAwakeService.class);
    }
}
