#pragma once

#include "CoreMinimal.h"

/** The distances, in centimetres, and speeds, in centimetres per second, that trains, switches, signals and stations share. */
namespace TrainConstants
{
	/** A self-driving train arms the catch of its simulation when its stop is nearer than this plus the stop's offset. */
	inline constexpr float CATCH_DISTANCE = 400.f;

	/** How far before the connection of a station a train stops, and how much it may miss that point to dock. */
	inline constexpr float DOCK_STOP_OFFSET = 800.f;
	inline constexpr float DOCK_DISTANCE = 150.f;

	/** How far before a signal that shows stop a train stops. */
	inline constexpr float SIGNAL_STOP_OFFSET = 1000.f;

	/** The last stretch before a stop, and the speed on it: 15 km/h. */
	inline constexpr float RESTRICTED_SPEED_DISTANCE = 3000.f;
	inline constexpr float RESTRICTED_SPEED = 416.66666f;

	/** A switch does not move while a vehicle stands this near to it, on its own track or on one of its branches. */
	inline constexpr float SWITCH_FACING_OCCUPY_DISTANCE = 550.f;
	inline constexpr float SWITCH_TRAILING_OCCUPY_DISTANCE = 1200.f;

	/** How far ahead of a train the driver can throw the next switch. */
	inline constexpr float SWITCH_INTERACTION_DISTANCE = 15000.f;

	/** A train that is slower stands still enough to dock: 0.1 km/h. */
	inline constexpr float DOCK_SPEED = 2.7777777f;

	/** Trains that collide at more than this closing speed derail: 30 km/h. */
	inline constexpr float MIN_SPEED_FOR_DERAILMENT = 833.33333f;
}
