#pragma once

#include "Types.h"

/** Reads the marked types of a header into Header.Types. Throws FReadError at the first thing that it does not understand. */
void ParseHeader(FHeader& Header, const FDefines& Defines);
