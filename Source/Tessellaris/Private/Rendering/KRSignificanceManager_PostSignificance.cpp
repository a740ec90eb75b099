/*
 * Turns a change of significance into gain and loss events, tick intervals, tick switches and
 * particle detail. Each callback compares the old value with the new one and acts when a limit is
 * crossed, so a value that moves about inside a band changes nothing. An old value of -1 marks the
 * first rating, in which several of them set a starting state. Final calls are ignored except by
 * the particle callback, and the setters at the end of the chain apply the result to a component,
 * or to an actor with its components.
 */
#include "Rendering/KRSignificanceManager.h"

#include "Components/SceneComponent.h"
#include "GameFramework/Actor.h"
#include "Particles/ParticleSystemComponent.h"
#include "Rendering/KRSignificanceEvents.h"

namespace
{
	/** The old significance of an object that is rated for the first time. */
	constexpr float UnratedSignificance = -1.f;

	/** A range of significance with a tick interval or particle level of its own. */
	struct FSignificanceBand
	{
		float Min;
		float Max;
		bool TakesMax; // Whether a new value of exactly Max still belongs to the band.

		// Min is always inside, Max only for a new value: going from 0.9 to 0.85 enters the band
		// from 0.65 to 0.85, because an old value at or above Max counts as outside.
		bool IsEntered( float oldValue, float newValue ) const
		{
			const bool IsInside = newValue >= Min && ( TakesMax ? newValue <= Max : newValue < Max );
			return IsInside && ( oldValue < Min || oldValue >= Max );
		}
	};

	/** Returns the new tick interval, or nothing if the significance has stayed in its band. */
	TOptional<float> FindEnteredTickInterval( float oldSignificance, float newSignificance )
	{
		constexpr float SlowestInterval = 0.5f;
		// The first row that matches wins, which settles values on a shared limit by direction:
		// 0.7 to 0.85 enters the top band and gives 0, while 0.9 to 0.85 gives 0.03.
		constexpr struct
		{
			FSignificanceBand Band;
			float Interval;
		} Rows[] = {
			{ { 0.85f, MAX_flt, true }, 0.f },
			{ { 0.65f, 0.85f, true }, 0.03f },
			{ { 0.45f, 0.65f, true }, 0.1f },
			{ { 0.25f, 0.45f, false }, 0.3f },
			{ { 0.05f, 0.25f, false }, SlowestInterval },
			{ { -MAX_flt, 0.05f, false }, SlowestInterval },
		};

		for( const auto& Row : Rows )
		{
			if( Row.Band.IsEntered( oldSignificance, newSignificance ) )
			{
				return Row.Interval;
			}
		}
		// A first rating of 0.02 enters no band, since the old -1 already lies in the lowest one,
		// yet the object needs a starting interval.
		return oldSignificance == UnratedSignificance ? TOptional<float>( SlowestInterval ) : TOptional<float>();
	}
}

void UKRSignificanceManager::UpdateSignificanceStatus( float oldSignificance, float newSignificance, UObject* object )
{
	if( !ReceivesSignificanceEvents( object ) )
	{
		return;
	}

	// For an object that has been rated before, landing on exactly 0.01 sends nothing: a fall from
	// 0.02 to 0.01 is silent and the loss follows at 0.005. A first rating at or below the limit
	// is reported as a loss.
	constexpr float Threshold = 0.01f;
	if( oldSignificance <= Threshold && newSignificance > Threshold )
	{
		IKRSignificanceInterface::Execute_GainedSignificance( object );
	}
	else if( oldSignificance == UnratedSignificance || ( oldSignificance >= Threshold && newSignificance < Threshold ) )
	{
		IKRSignificanceInterface::Execute_LostSignificance( object );
	}
}

void UKRSignificanceManager::GainSignificanceOnDistancePostSignificance( FManagedObjectInfo* info, float oldSignificance, float newSignificance, bool isFinal )
{
	if( !isFinal )
	{
		UpdateSignificanceStatus( oldSignificance, newSignificance, info->GetObject() );
	}
}

void UKRSignificanceManager::AudioVolumePostSignificance( FManagedObjectInfo* info, float oldSignificance, float newSignificance, bool isFinal )
{
	GainSignificanceOnDistancePostSignificance( info, oldSignificance, newSignificance, isFinal );
}

void UKRSignificanceManager::AmbientSoundSplinePostSignificance( FManagedObjectInfo* info, float oldSignificance, float newSignificance, bool isFinal )
{
	GainSignificanceOnDistancePostSignificance( info, oldSignificance, newSignificance, isFinal );
}

void UKRSignificanceManager::TrainPostSignificance( FManagedObjectInfo* info, float oldSignificance, float newSignificance, bool isFinal )
{
	GainSignificanceOnDistancePostSignificance( info, oldSignificance, newSignificance, isFinal );
}

void UKRSignificanceManager::GenericTickPostSignificance( FManagedObjectInfo* info, float oldSignificance, float newSignificance, bool isFinal )
{
	const TOptional<float> Interval = FindEnteredTickInterval( oldSignificance, newSignificance );
	if( !isFinal && Interval.IsSet() )
	{
		SetObjectTickRate( info->GetObject(), Interval.GetValue() );
	}
}

void UKRSignificanceManager::FactoryPostSignificance( FManagedObjectInfo* info, float oldSignificance, float newSignificance, bool isFinal )
{
	if( isFinal )
	{
		return;
	}
	UpdateSignificanceStatus( oldSignificance, newSignificance, info->GetObject() );

	constexpr float TickThreshold = 0.1f;
	if( oldSignificance < TickThreshold && newSignificance >= TickThreshold )
	{
		SetObjectTicks( info->GetObject(), true );
	}
	else if( oldSignificance == UnratedSignificance || ( oldSignificance >= TickThreshold && newSignificance < TickThreshold ) )
	{
		SetObjectTicks( info->GetObject(), false );
	}

	// The interval is kept up to date even while ticking is off. A fall from 0.3 to 0.07 switches
	// ticking off and sets 0.5; a rise to 0.12 stays in that band and only switches it on again.
	GenericTickPostSignificance( info, oldSignificance, newSignificance, isFinal );
}

void UKRSignificanceManager::ParticleTickPostSignificance( FManagedObjectInfo* info, float oldSignificance, float newSignificance, bool isFinal )
{
	UParticleSystemComponent* Particles = Cast<UParticleSystemComponent>( info->GetObject() );
	if( !IsValid( Particles ) )
	{
		return;
	}

	// The significance of particles grows with distance, so a far component keeps only its critical emitters.
	if( newSignificance >= 0.9f && oldSignificance < 0.9f )
	{
		Particles->SetRequiredSignificance( EParticleSignificanceLevel::Critical );
	}
	else if( FSignificanceBand{ 0.6f, 0.9f, true }.IsEntered( oldSignificance, newSignificance ) )
	{
		Particles->SetRequiredSignificance( EParticleSignificanceLevel::High );
	}
	else if( FSignificanceBand{ 0.3f, 0.6f, true }.IsEntered( oldSignificance, newSignificance ) )
	{
		Particles->SetRequiredSignificance( EParticleSignificanceLevel::Medium );
	}
	else if( newSignificance < 0.3f && oldSignificance > 0.3f )
	{
		// A first rating below 0.3 does not get here, as its old value is -1, and leaves the level
		// unchanged.
		Particles->SetRequiredSignificance( EParticleSignificanceLevel::Low );
	}
}

void UKRSignificanceManager::SetObjectTickRate( UObject* object, float interval )
{
	if( USceneComponent* SceneComponent = Cast<USceneComponent>( object ) )
	{
		SceneComponent->SetComponentTickInterval( interval );
	}
	else if( AActor* Actor = Cast<AActor>( object ) )
	{
		Actor->SetActorTickInterval( interval );
		for( UActorComponent* Component : TInlineComponentArray<UActorComponent*>( Actor ) )
		{
			Component->SetComponentTickInterval( interval );
		}
	}
}

void UKRSignificanceManager::SetObjectTicks( UObject* object, bool shouldTick )
{
	if( USceneComponent* SceneComponent = Cast<USceneComponent>( object ) )
	{
		SceneComponent->SetComponentTickEnabled( shouldTick );
	}
	else if( AActor* Actor = Cast<AActor>( object ); Actor && Actor->IsActorTickEnabled() != shouldTick )
	{
		// The components follow only when the actor's own flag changes, so one that was switched
		// separately keeps its state until then.
		Actor->SetActorTickEnabled( shouldTick );
		for( UActorComponent* Component : TInlineComponentArray<UActorComponent*>( Actor ) )
		{
			if( Component->PrimaryComponentTick.bCanEverTick )
			{
				Component->SetComponentTickEnabled( shouldTick );
			}
		}
	}
}

void UKRSignificanceManager::SetObjectLOD( FManagedObjectInfo* info, int32 lod )
{
	// The cast finds native implementers; a class that implements the interface in Blueprint alone
	// yields null and is skipped.
	if( IKRSignificanceInterface* Native = Cast<IKRSignificanceInterface>( info->GetObject() ) )
	{
		Native->UpdateMeshLodLevels( lod );
	}
}
