/*
 * Finds the closest object of one kind for a scan. Each FindClosestRelevantActor offers its
 * candidates to a TClosestScannable and wraps the winner in FScannableActorDetails, which stays
 * empty if there is none. The variants differ in what they offer: actors in the world, partly
 * filtered by their state, or, for drop pods, the stored entries of the scannable subsystem.
 */
#include "Map/KRScannableDetails.h"

#include "Creature/KRCreature.h"
#include "Engine/Texture2D.h"
#include "Inventory/KRItemPickup.h"
#include "KRActorIndex.h"
#include "Map/KRScannableSettings.h"
#include "Map/KRScannableSubsystem.h"
#include "Progression/KRSchematic.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRScannableDetails )

namespace
{
	/** Keeps the closest of the candidates that it is offered. Of two at the same distance, the first one stays. */
	template<class CandidateType> class TClosestScannable
	{
	public:
		TClosestScannable( const FVector& location, float range )
			: mLocation( location )
			, mRange( range )
		{}

		void Offer( CandidateType* candidate, const FVector& location )
		{
			const float DistanceSquared = static_cast<float>( FVector::DistSquared( mLocation, location ) );
			// A range of about zero means no limit.
			const bool IsInRange = mRange >= DistanceSquared || FMath::IsNearlyZero( mRange );
			// mDistanceSquared says nothing until there is a candidate, so the first one is
			// accepted without a comparison. Squares keep the order: 20 units away counts as 400
			// and beats 30 units with 900.
			if( IsInRange && ( !mClosest || DistanceSquared < mDistanceSquared ) )
			{
				mClosest = candidate;
				mDistanceSquared = DistanceSquared;
			}
		}

		CandidateType* Get() const { return mClosest; }

	private:
		FVector mLocation;
		float mRange;
		CandidateType* mClosest = nullptr;
		float mDistanceSquared = 0.f;
	};

	/** Offers all living actors of the class for which the condition holds. */
	template<class ActorType>
	void OfferActors( TClosestScannable<AActor>& closest, UWorld* world, UClass* actorClass, TFunctionRef<bool( const ActorType& )> isRelevant )
	{
		for( ActorType* const Actor : UKRActorIndex::Find<ActorType>( world, actorClass ) )
		{
			if( isRelevant( *Actor ) )
			{
				closest.Offer( Actor, Actor->GetActorLocation() );
			}
		}
	}
}

FScannableActorDetails::FScannableActorDetails( AActor* actor )
{
	// A null or dying actor leaves the details empty, so a search can pass on its result even if
	// it found nothing.
	if( IsValid( actor ) )
	{
		Actor = actor;
		ActorLocation = actor->GetActorLocation();
	}
}

FScannableActorDetails::FScannableActorDetails( const FWorldScannableData& data )
{
	// The actor of the entry may not be loaded, so the stored location is taken instead of asking
	// the actor.
	if( !data.Actor.IsNull() )
	{
		Actor = data.Actor;
		ActorLocation = data.ActorLocation;
	}
}

FVector FScannableActorDetails::GetActorLocation() const
{
	// Get does not load the actor. If it is loaded, its current position counts, as it may have
	// moved since the location was stored.
	const AActor* const LoadedActor = Actor.Get();
	return IsValid( LoadedActor ) ? LoadedActor->GetActorLocation() : ActorLocation;
}

TSubclassOf<UKRSchematic> FScannableDetails::GetRequiredSchematic() const { return RequiredSchematic.Get(); }

FScannableActorDetails UKRScannableDetails::FindClosestRelevantActor(
	UWorld* world, const FVector& location, float range, TSubclassOf<AActor> actorClass ) const
{
	TClosestScannable<AActor> Closest( location, range );
	if( world && actorClass )
	{
		OfferActors<AActor>( Closest, world, actorClass, []( const AActor& ) { return true; } );
	}
	return FScannableActorDetails( Closest.Get() );
}

FScannableActorDetails UKRScannableDetailsHostileCreature::FindClosestRelevantActor(
	UWorld* world, const FVector& location, float range, TSubclassOf<AActor> actorClass ) const
{
	TClosestScannable<AActor> Closest( location, range );
	if( !world || !actorClass || !actorClass->IsChildOf<AKRCreature>() )
	{
		return FScannableActorDetails();
	}
	OfferActors<AKRCreature>(
		Closest, world, actorClass, []( const AKRCreature& creature ) { return creature.IsAliveAndWell() && !creature.IsPassiveCreature(); } );
	// These classes compete in the same search, so the closest of both groups wins. They are
	// handled as plain actors, without the state of a creature, so a tag tells which of them are
	// dead. actorClass does not limit them.
	for( const TSoftClassPtr<AActor>& OtherClass : GetDefault<UKRScannableSettings>()->mAdditionalHostileCreatureClasses )
	{
		// This can block while the class is loaded. A class that fails to load is skipped.
		if( UClass* const LoadedClass = OtherClass.LoadSynchronous() )
		{
			OfferActors<AActor>( Closest, world, LoadedClass, []( const AActor& actor ) { return !actor.ActorHasTag( TEXT( "IsDead" ) ); } );
		}
	}
	return FScannableActorDetails( Closest.Get() );
}

FScannableActorDetails UKRScannableDetailsRegrowingPickups::FindClosestRelevantActor(
	UWorld* world, const FVector& location, float range, TSubclassOf<AActor> actorClass ) const
{
	TClosestScannable<AActor> Closest( location, range );
	if( world && actorClass && actorClass->IsChildOf<AKRItemPickup>() )
	{
		// A pickup can still be in the world with no items left, and then it is no target.
		OfferActors<AKRItemPickup>( Closest, world, actorClass, []( const AKRItemPickup& pickup ) { return pickup.GetNumItems() > 0; } );
	}
	return FScannableActorDetails( Closest.Get() );
}

FScannableActorDetails UKRScannableDetailsHarddrive::FindClosestRelevantActor(
	UWorld* world, const FVector& location, float range, TSubclassOf<AActor> actorClass ) const
{
	const AKRScannableSubsystem* const Subsystem = AKRScannableSubsystem::Get( world );
	if( !Subsystem )
	{
		return FScannableActorDetails();
	}
	TClosestScannable<const FWorldScannableData> Closest( location, range );
	// Works on stored entries rather than on actors, so a pod can be found while its actor is not
	// loaded. actorClass has no influence here.
	for( const FWorldScannableData& DropPod : Subsystem->GetAvailableDropPods() )
	{
		if( !Subsystem->HasDropPodBeenLooted( DropPod.ActorGuid ) )
		{
			Closest.Offer( &DropPod, DropPod.ActorLocation );
		}
	}
	return Closest.Get() ? FScannableActorDetails( *Closest.Get() ) : FScannableActorDetails();
}
