#pragma once

class AActor;

/** The particle effects and sounds of an actor, which run only while a player is near. */
namespace KRNearbyEffects
{
	/** Starts the particle effects, and the sounds that are not playing. */
	void Start( const AActor& actor );
	/** Stops all of them, and unregisters the sounds. */
	void Stop( const AActor& actor );
}
