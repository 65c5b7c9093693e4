package app.tarvo.beacons;

import android.Manifest;
import android.app.AlertDialog;
import android.os.Build;
import com.getcapacitor.PermissionState;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;
import com.getcapacitor.annotation.Permission;
import com.getcapacitor.annotation.PermissionCallback;

/**
 * Asks for the location while the app is in the background: without it Android hides beacons from the
 * Bluetooth scan then.
 *
 * No device has tried it yet. Look above all at how long the scan goes on in the background: should
 * Android put the app to sleep, it takes a foreground service with a notification of its own.
 */
@CapacitorPlugin(
    name = "BeaconRanging",
    permissions = @Permission(alias = BeaconRangingPlugin.BACKGROUND, strings = Manifest.permission.ACCESS_BACKGROUND_LOCATION)
)
public class BeaconRangingPlugin extends Plugin {

    static final String BACKGROUND = "background";

    /** Asks once: Android shows a page of its settings for it. */
    @PluginMethod
    public void requestPermission(PluginCall call) {
        // up to Android 9 the location in use covers it
        if (Build.VERSION.SDK_INT < Build.VERSION_CODES.Q || getPermissionState(BACKGROUND) != PermissionState.PROMPT) {
            call.resolve();
            return;
        }
        getActivity().runOnUiThread(() ->
            new AlertDialog.Builder(getActivity())
                .setMessage(R.string.beacons_background)
                .setPositiveButton(android.R.string.ok, (dialog, button) -> requestPermissionForAlias(BACKGROUND, call, "answered"))
                .setCancelable(false)
                .show()
        );
    }

    @PermissionCallback
    private void answered(PluginCall call) {
        call.resolve();
    }
}
