/*
 * Defines one global number that starts at zero.
 */
#include "FactoryTickStats.h"

double GTickFactoryTime = 0.0;
