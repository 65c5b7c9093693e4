import Capacitor
import CoreLocation
import UIKit

/// Reports the beacons that are around, which iOS hides from Bluetooth scans. The app must give its
/// NSLocationWhenInUseUsageDescription and NSLocationAlwaysAndWhenInUseUsageDescription, and have the
/// background mode "location": iOS ends one that lacks it.
///
/// No device has tried any of it yet. Look above all at the first start, when the user is still being
/// asked for the location, and at how long beacons are heard while the app is in the background.
@objc(BeaconRangingPlugin)
public class BeaconRangingPlugin: CAPPlugin, CAPBridgedPlugin, CLLocationManagerDelegate {
    public let identifier = "BeaconRangingPlugin"
    public let jsName = "BeaconRanging"
    public let pluginMethods: [CAPPluginMethod] = [
        CAPPluginMethod(name: "requestPermission", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "startRanging", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "stopRanging", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "keepScreenOn", returnType: CAPPluginReturnPromise)
    ]

    /// Of the main thread alone: it reports to the thread that made it, and calls come on another one.
    private lazy var manager: CLLocationManager = makeManager()
    private var ranged: [UUID: CLBeaconIdentityConstraint] = [:]

    @objc func requestPermission(_ call: CAPPluginCall) {
        DispatchQueue.main.async {
            self.manager.requestAlwaysAuthorization()
            call.resolve()
        }
    }

    @objc func startRanging(_ call: CAPPluginCall) {
        guard let uuid = UUID(uuidString: call.getString("uuid") ?? "") else {
            call.reject("Not a UUID")
            return
        }
        DispatchQueue.main.async {
            self.ranged[uuid] = CLBeaconIdentityConstraint(uuid: uuid)
            self.range()
            call.resolve()
        }
    }

    @objc func stopRanging(_ call: CAPPluginCall) {
        DispatchQueue.main.async {
            if let uuid = UUID(uuidString: call.getString("uuid") ?? ""),
               let beacons = self.ranged.removeValue(forKey: uuid) {
                self.manager.stopRangingBeacons(satisfying: beacons)
            }
            if self.ranged.isEmpty { self.manager.stopUpdatingLocation() }
            call.resolve()
        }
    }

    /// While something is on its way: a locked iPhone ends it after half a minute.
    @objc func keepScreenOn(_ call: CAPPluginCall) {
        let on = call.getBool("on") ?? false
        DispatchQueue.main.async {
            UIApplication.shared.isIdleTimerDisabled = on
            call.resolve()
        }
    }

    /// Comes with the user's answer too: what began before it was refused.
    public func locationManagerDidChangeAuthorization(_ manager: CLLocationManager) {
        range()
    }

    public func locationManager(_ manager: CLLocationManager, didRange beacons: [CLBeacon],
                                satisfying beaconConstraint: CLBeaconIdentityConstraint) {
        let seen: [[String: Any]] = beacons.map {
            ["uuid": $0.uuid.uuidString, "major": $0.major.intValue, "minor": $0.minor.intValue]
        }
        notifyListeners("ranged", data: ["beacons": seen])
    }

    public func locationManager(_ manager: CLLocationManager, didFailWithError error: Error) {
        CAPLog.print("BeaconRanging:", error.localizedDescription)
    }

    private func makeManager() -> CLLocationManager {
        let manager = CLLocationManager()
        manager.delegate = self
        // Nobody needs the position itself: following it keeps the app awake in the background.
        manager.desiredAccuracy = kCLLocationAccuracyThreeKilometers
        manager.pausesLocationUpdatesAutomatically = false
        manager.allowsBackgroundLocationUpdates = true
        return manager
    }

    private func range() {
        guard !ranged.isEmpty else { return }
        for beacons in ranged.values {
            manager.startRangingBeacons(satisfying: beacons)
        }
        manager.startUpdatingLocation()
    }
}
