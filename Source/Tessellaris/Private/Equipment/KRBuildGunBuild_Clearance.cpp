/*
 * Keeps one record in mProximateClearances for each building or blueprint proxy that overlaps a
 * clearance detector of the build gun's holograms. OnClearanceDetectorAdded binds the overlap
 * handlers to a detector; the begin handler then creates or extends the actor's record, and the
 * end handler shrinks it and drops it with its last detector. The handlers also tell the
 * detector's own hologram which buildings come near and leave. The server keeps records too, but
 * meshes are created and updated just for a local player. CleanupHologramClearanceDetection
 * unbinds and discards everything.
 */
#include "Equipment/KRBuildGunBuild.h"

#include "AbstractInstanceManager.h"
#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildable.h"
#include "Components/BoxComponent.h"
#include "Hologram/HologramHelpers.h"

/** Returns the actor that an overlapped body belongs to if that is a blueprint proxy, or a building but no lightweight one; else null. */
static AActor* FindDetectedActor( UPrimitiveComponent* component, int32 bodyIndex )
{
	FHitResult Hit( component ? component->GetOwner() : nullptr, component, FVector::ZeroVector, FVector::ZeroVector );
	// The body index tells the instances of a shared component apart. The location and normal stay
	// zero, as an overlap has none.
	Hit.Item = bodyIndex;
	AActor* const Actor = FHologramHelpers::GetHitActor( Hit );
	if( const AKRBuildable* const Building = Cast<AKRBuildable>( Actor ) )
	{
		return Building->GetIsLightweightTemporary() || Building->ManagedByLightweightBuildableSubsystem() ? nullptr : Actor;
	}
	return Cast<AKRBlueprintProxy>( Actor );
}

/** Returns whether a detector overlaps an actor by any of its components or abstract instances. */
static bool IsOverlapping( const UPrimitiveComponent& detector, AActor& actor )
{
	// A detector in a factory has hundreds of overlaps, but a component of a building only a few.
	for( const UPrimitiveComponent* const Component : TInlineComponentArray<UPrimitiveComponent*>( &actor ) )
	{
		if( Component->IsOverlappingComponent( &detector ) )
		{
			return true;
		}
	}
	const AKRBuildable* const Building = Cast<AKRBuildable>( &actor );
	FInstanceHandle Instance; // Outside the lambda, its array of custom data is allocated only once.
	// The overlapped component may belong to another actor than the instance in it, so each
	// overlap has to be resolved to its instance's owner. An index of INDEX_NONE names no instance
	// and is skipped first.
	const auto IsInstanceOfActor = [ & ]( const FOverlapInfo& overlap )
	{ return overlap.GetBodyIndex() != INDEX_NONE && AAbstractInstanceManager::ResolveHit( overlap.OverlapInfo, Instance ) && Instance.GetOwner() == &actor; };
	return Building && !Building->GetLightweightInstanceHandles().IsEmpty() && detector.GetOverlapInfos().ContainsByPredicate( IsInstanceOfActor );
}

// The result points into mProximateClearances, so it goes stale as soon as an entry is added or
// removed.
FActorClearanceData* UKRBuildGunStateBuild::GetClearanceDataForActor( const AActor* actor )
{
	return actor ? mProximateClearances.FindByPredicate( [ actor ]( const FActorClearanceData& data ) { return data.Actor == actor; } ) : nullptr;
}

void UKRBuildGunStateBuild::OnClearanceDetectorAdded( UBoxComponent* detector )
{
	// The other clients have the server's hologram too, but only to look at.
	if( !( IsLocallyControlled() || HasAuthority() ) || mClearanceDetectors.Contains( detector ) )
	{
		return;
	}

	mClearanceDetectors.Add( detector );
	detector->OnComponentBeginOverlap.AddDynamic( this, &UKRBuildGunStateBuild::BeginClearanceDetectorOverlap );
	detector->OnComponentEndOverlap.AddDynamic( this, &UKRBuildGunStateBuild::EndClearanceDetectorOverlap );
	// Overlaps that began before the handlers were bound raise no event, so they are replayed
	// here. The loop runs over a copy in case a handler changes the detector's list.
	for( const FOverlapInfo& Overlap : TArray<FOverlapInfo>( detector->GetOverlapInfos() ) )
	{
		const FHitResult& Hit = Overlap.OverlapInfo;
		BeginClearanceDetectorOverlap( detector, Hit.GetActor(), Hit.GetComponent(), Overlap.GetBodyIndex(), Overlap.bFromSweep, Hit );
	}
}

void UKRBuildGunStateBuild::BeginClearanceDetectorOverlap( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent,
	int32 otherBodyIndex, bool fromSweep, const FHitResult& sweepResult )
{
	AActor* const Actor = FindDetectedActor( otherComponent, otherBodyIndex );
	FActorClearanceData* const Known = GetClearanceDataForActor( Actor );
	// An actor with several components raises several events for one detector, and just the first
	// counts. A second detector joins the existing entry, so the meshes are made once.
	if( !Actor || ( Known && Known->Detectors.Contains( overlappedComponent ) ) )
	{
		return;
	}

	AKRHologram* const Hologram = CastChecked<AKRHologram>( overlappedComponent->GetOwner() );
	AKRBuildable* const Building = Cast<AKRBuildable>( Actor );
	FActorClearanceData& Data = Known ? *Known : mProximateClearances.AddDefaulted_GetRef();
	Data.Actor = Actor;
	Data.Detectors.Add( overlappedComponent );
	if( !Known && IsLocallyControlled() )
	{
		Building ? Data.CreateMeshesFor( *Building, *Hologram, sweepResult ) : Data.CreateMeshesFor( *CastChecked<AKRBlueprintProxy>( Actor ) );
	}
	if( Building )
	{
		Hologram->OnNearbyBuildableOverlapBegin( Building );
	}
}

void UKRBuildGunStateBuild::EndClearanceDetectorOverlap(
	UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent, int32 otherBodyIndex )
{
	AActor* const Actor = FindDetectedActor( otherComponent, otherBodyIndex );
	FActorClearanceData* const Data = GetClearanceDataForActor( Actor );
	// One component has left, but the actor may still touch the detector with another. If a
	// building overlaps with three components, its entry survives the first two end events.
	if( !Data || IsOverlapping( *overlappedComponent, *Actor ) )
	{
		return;
	}

	// Each child hologram has a detector and a list of nearby buildings of its own.
	AKRHologram* const Hologram = CastChecked<AKRHologram>( overlappedComponent->GetOwner() );
	Data->Detectors.Remove( overlappedComponent );
	const bool IsStillNearHologram = Data->Detectors.ContainsByPredicate(
		[ Hologram ]( const UPrimitiveComponent* detector ) { return detector && detector->GetOwner() == Hologram; } );

	if( Data->Detectors.IsEmpty() )
	{
		Data->DestroyMeshes();
		// The entry's index follows from its address. The last entry moves into the gap, so Data
		// must not be used after this, and IsStillNearHologram is worked out beforehand.
		mProximateClearances.RemoveAtSwap( static_cast<int32>( Data - mProximateClearances.GetData() ) );
	}
	if( AKRBuildable* const Building = IsStillNearHologram ? nullptr : Cast<AKRBuildable>( Actor ) )
	{
		Hologram->OnNearbyBuildableOverlapEnd( Building );
	}
}

void UKRBuildGunStateBuild::UpdateClearanceData()
{
	if( mProximateClearances.IsEmpty() || !IsLocallyControlled() )
	{
		return;
	}

	const bool ShowClearance = mSnapToGuideLines || FHologramHelpers::WantsClearanceShown();
	for( const FActorClearanceData& Data : mProximateClearances )
	{
		Data.UpdateVisibility( GetHologram(), ShowClearance, GetBuildGun()->GetTraceSwitches().BlueprintProxies );
	}
}

void UKRBuildGunStateBuild::CleanupHologramClearanceDetection()
{
	for( UBoxComponent* const Detector : mClearanceDetectors )
	{
		if( Detector )
		{
			// Unbinding comes first, so that a detector that outlives this call cannot add entries
			// again. The holograms are not told that their nearby buildings are gone.
			Detector->OnComponentBeginOverlap.RemoveDynamic( this, &UKRBuildGunStateBuild::BeginClearanceDetectorOverlap );
			Detector->OnComponentEndOverlap.RemoveDynamic( this, &UKRBuildGunStateBuild::EndClearanceDetectorOverlap );
		}
	}
	mClearanceDetectors.Empty();

	for( FActorClearanceData& Data : mProximateClearances )
	{
		Data.DestroyMeshes();
	}
	mProximateClearances.Empty();
}
