/*
 * Switches the particle systems and Wwise sounds found on an actor on and off as a pair of calls:
 * Stop unregisters the sounds, and Start registers them again before it posts their events.
 */
#include "World/KRNearbyEffects.h"

#include "AkComponent.h"
#include "GameFramework/Actor.h"
#include "Particles/ParticleSystemComponent.h"

void KRNearbyEffects::Start( const AActor& actor )
{
	for( UParticleSystemComponent* const Particles : TInlineComponentArray<UParticleSystemComponent*>( &actor ) )
	{
		Particles->Activate( false );
		// Stop switches this tick off, so it is switched back on here.
		Particles->SetComponentTickEnabled( true );
	}
	for( UAkComponent* const Sound : TInlineComponentArray<UAkComponent*>( &actor ) )
	{
		// A sound that came with the level is registered, but has not been started yet.
		if( Sound->IsRegistered() && Sound->HasActiveEvents() )
		{
			// Posting the event again here would play the sound twice at once.
			continue;
		}
		if( !Sound->IsRegistered() )
		{
			Sound->RegisterComponent();
		}
		Sound->Activate( false );
		Sound->PostAssociatedAkEvent();
	}
}

void KRNearbyEffects::Stop( const AActor& actor )
{
	for( UParticleSystemComponent* const Particles : TInlineComponentArray<UParticleSystemComponent*>( &actor ) )
	{
		Particles->Deactivate();
		Particles->SetComponentTickEnabled( false );
	}
	for( UAkComponent* const Sound : TInlineComponentArray<UAkComponent*>( &actor ) )
	{
		if( Sound->IsRegistered() )
		{
			Sound->Stop();
			Sound->Deactivate();
			Sound->UnregisterComponent();
		}
	}
}
