#pragma once

/** Logs a warning for each configured rate or amount with which the factory, or a part of it, would stand still. */
void WarnOfRatesThatStopTheFactory();
