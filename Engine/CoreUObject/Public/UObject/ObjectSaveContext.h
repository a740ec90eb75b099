#pragma once

#include "CoreTypes.h"

class UPackage;

/** Tells an object why it is about to be saved. */
class FObjectPreSaveContext
{};
