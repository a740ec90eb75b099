#pragma once

#include "CoreTypes.h"

/** The wall-clock seconds that the game's factory tick took in the last frame. The game writes it, for the frame statistics. */
extern ENGINE_API double GTickFactoryTime;
