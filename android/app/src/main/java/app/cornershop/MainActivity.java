package app.cornershop;

import com.getcapacitor.BridgeActivity;

public class MainActivity extends BridgeActivity {}
