/*
 * Defines two global flags, both false until other code sets them.
 */
#include "Misc/AutomationTest.h"

bool GIsAutomationTesting = false;
bool GIsBuildMachine = false;
