package app.tarvo.field;

import com.getcapacitor.BridgeActivity;

public class MainActivity extends BridgeActivity {}
