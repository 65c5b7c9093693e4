package app.tarvo.beacons;

import android.app.Notification;
import android.app.NotificationChannel;
import android.app.NotificationManager;
import android.app.PendingIntent;
import android.app.Service;
import android.content.Intent;
import android.content.pm.ServiceInfo;
import android.os.Build;
import android.os.IBinder;
import com.getcapacitor.Logger;

/**
 * Does nothing but run, with a notice that the user sees: so Android lets the app go on in the background
 * and hear beacons there. Without it an app that nobody looks at is frozen after a while.
 */
public class StayAwakeService extends Service {

    static final String TITLE = "title";
    static final String TEXT = "text";
    static final String KIND = "kind";

    private static final String CHANNEL = "beacons";

    /** The app's own notifications have other numbers. */
    private static final int NOTICE = 100;

    @Override
    public int onStartCommand(Intent intent, int flags, int startId) {
        try {
            show(notice(intent));
        } catch (IllegalStateException | SecurityException refusal) {
            // the app is hidden by now, or may not use the location: it goes on as without the service
            Logger.warn("BeaconRanging", "Not kept awake: " + refusal.getMessage());
            stopSelf();
        }
        // nobody would hear the beacons if Android started it again by itself
        return START_NOT_STICKY;
    }

    @Override
    public IBinder onBind(Intent intent) {
        return null;
    }

    private void show(Notification notice) {
        if (Build.VERSION.SDK_INT >= Build.VERSION_CODES.Q) {
            startForeground(NOTICE, notice, ServiceInfo.FOREGROUND_SERVICE_TYPE_LOCATION);
        } else {
            startForeground(NOTICE, notice);
        }
    }

    private Notification notice(Intent intent) {
        NotificationChannel channel = new NotificationChannel(
            CHANNEL,
            intent.getStringExtra(KIND),
            NotificationManager.IMPORTANCE_LOW
        );
        // the number on the app's icon is that of the activities nearby
        channel.setShowBadge(false);
        getSystemService(NotificationManager.class).createNotificationChannel(channel);

        Intent app = getPackageManager().getLaunchIntentForPackage(getPackageName());
        return new Notification.Builder(this, CHANNEL)
            .setSmallIcon(R.drawable.beacons_notice)
            .setContentTitle(intent.getStringExtra(TITLE))
            .setContentText(intent.getStringExtra(TEXT))
            .setContentIntent(PendingIntent.getActivity(this, 0, app, PendingIntent.FLAG_IMMUTABLE))
            .setOngoing(true)
            .build();
    }
}
