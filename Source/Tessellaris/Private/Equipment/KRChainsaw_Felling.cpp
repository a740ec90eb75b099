/*
 * Finds what the saw is pointed at, counts the sawing time and takes the felled target out of the
 * world. Tick refreshes the target and its outline; on the holder's machine Saw compares it with
 * the remembered target, starts afresh on a change and calls FellTarget when the time is up.
 * Foliage instances are felled by stable id and chainsawable actors by pointer, and both paths
 * send themselves on to the server when run on a client. The server looks the target up again,
 * removes it and gives the items to the holder.
 */
#include "Equipment/KRChainsaw.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Equipment/KRChainsawableInterface.h"
#include "FoliageType.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRFiniteNumbers.h"
#include "Player/KRPlayerController.h"
#include "Rendering/KROutlineComponent.h"
#include "World/KRFoliageLibrary.h"
#include "World/KRFoliagePickup.h"
#include "World/KRFoliageRemovalSubsystem.h"
#include "World/KRFoliageResourceUserData.h"

// ---------------------------------------------------------------------------------------------------------------------
// The target

bool AKRChainsaw::IsChainsawableObject( const UObject* object )
{
	// The class is asked instead of using a C++ cast, because the cast fails for a Blueprint that
	// implements the interface. Execute_ may be called only on an object that passed this test.
	return IsValid( object ) && object->GetClass()->ImplementsInterface( UKRChainsawableInterface::StaticClass() )
		&& IKRChainsawableInterface::Execute_IsChainsawable( object );
}

// An instanced mesh is judged by its index alone, any other component by its owner. Null gives
// false, and so StartNewSawing falls back to Engaged when nothing is targeted.
bool AKRChainsaw::IsValidSawing( const USceneComponent* component, int32 instanceIndex ) const
{
	if( const UInstancedStaticMeshComponent* const Instances = Cast<UInstancedStaticMeshComponent>( component ); IsValid( Instances ) )
	{
		return Instances->IsValidInstance( instanceIndex );
	}
	return IsValid( component ) && IsChainsawableObject( component->GetOwner() );
}

UStaticMesh* AKRChainsaw::GetStaticMesh( const USceneComponent* component )
{
	if( const UInstancedStaticMeshComponent* const Instances = Cast<UInstancedStaticMeshComponent>( component ); IsValid( Instances ) )
	{
		return Instances->GetStaticMesh();
	}
	const AActor* const Owner = IsValid( component ) ? component->GetOwner() : nullptr;
	const UStaticMeshComponent* const Mesh = IsChainsawableObject( Owner ) ? IKRChainsawableInterface::Execute_GetMeshComponent( Owner ) : nullptr;
	return Mesh ? Mesh->GetStaticMesh() : nullptr;
}

AKRChainsaw::FTarget AKRChainsaw::UpdateTarget() const
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	AKRFoliagePickup* const Proxy = Character ? Character->GetFoliagePickupProxy() : nullptr;
	// On a client, the copies of other players' saws get an empty target and leave the outline
	// alone.
	if( !IsValid( Proxy ) || !( HasAuthority() || IsLocalInstigator() ) )
	{
		return {};
	}

	FTarget Target;
	FTransform Transform;
	UPrimitiveComponent* const Used = Character->GetCachedUseState().UseComponent;
	if( IsValid( Used ) && IsChainsawableObject( Used->GetOwner() ) )
	{
		const UStaticMeshComponent* const Mesh = IKRChainsawableInterface::Execute_GetMeshComponent( Used->GetOwner() );
		// The outline has to cover the visible mesh, and the used component may be a different
		// part of the actor.
		Transform = Mesh ? Mesh->GetComponentTransform() : Used->GetComponentTransform();
		Target = { Used, INDEX_NONE };
	}
	else if( const UHierarchicalInstancedStaticMeshComponent* const UsedFoliage = Cast<UHierarchicalInstancedStaticMeshComponent>( Used ) )
	{
		const TSubclassOf<UKRFoliageIdentifier> Chainsawable = UKRFoliageIdentifier_Chainsawable::StaticClass();
		UHierarchicalInstancedStaticMeshComponent* const Foliage = Proxy->GetFoliageComponent(); // The proxy's index belongs to this one.
		// The two components can differ, so both must be chainsawable: the used one is what the
		// player looks at, the proxy's is the one that gets sawn. The last argument of
		// GetInstanceTransform asks for world space, and the call fails for an index that no
		// longer exists.
		if( AKRFoliageRemovalSubsystem::HasIdentifier( UsedFoliage, Chainsawable ) && AKRFoliageRemovalSubsystem::HasIdentifier( Foliage, Chainsawable )
			&& Foliage->GetInstanceTransform( Proxy->GetInstanceIndex(), Transform, true ) )
		{
			Target = { Foliage, Proxy->GetInstanceIndex() };
		}
	}

	UKROutlineComponent* const Outline = Character->GetOutline();
	if( Outline && !Target.Component )
	{
		Outline->HideOutline( Proxy );
	}
	else if( Outline )
	{
		Outline->ShowOutline( Proxy, EOutlineColor::OC_USABLE, false, true );
		if( Target.Instance == INDEX_NONE )
		{
			Outline->RemoveOutlineProxy( Proxy, TEXT( "FoliagePickup" ) ); // It still shows the tree that the player looked at before.
		}
		// The same outline mesh serves actors and foliage, so its mesh and transform are set again
		// on each update.
		if( UStaticMeshComponent* const OutlineMesh = Outline->FindOrAddOutlineProxy( Proxy, TEXT( "ChainsawObject" ) ) )
		{
			OutlineMesh->SetStaticMesh( GetStaticMesh( Target.Component ) );
			OutlineMesh->SetWorldTransform( Transform );
		}
	}
	return Target;
}

// ---------------------------------------------------------------------------------------------------------------------
// Sawing

void AKRChainsaw::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	const FTarget Target = UpdateTarget();
	if( HasAuthority() && IsSawEngaged() )
	{
		// Fuel is paid for on the server alone. The holder's machine notices that it has run out
		// through HasAnyFuel in Saw.
		ConsumeFuel( deltaSeconds );
	}
	if( !IsLocalInstigator() )
	{
		// Here the progress is counted but never acted on, because felling is decided on the
		// holder's machine. It stops growing once it has reached mSawDownTreeTime.
		if( IsSawing() && mSawingProgress < mSawDownTreeTime )
		{
			mSawingProgress += deltaSeconds;
		}
		return;
	}
	if( IsSpinningUp() && IsSpinningUpTransitionFinished() )
	{
		TransitionToNewState( EKRChainsawState::Idle );
	}
	if( IsSawEngaged() )
	{
		Saw( deltaSeconds, Target );
	}
}

// The target is stored before the transition, so that OnChainsawStateTransition already finds the
// new one.
void AKRChainsaw::StartNewSawing( USceneComponent* component, int32 instanceIndex )
{
	mSawingComponent = component;
	mSawingInstance = instanceIndex;
	mSawingProgress = 0.f;
	TransitionToNewState( IsValidSawing( component, instanceIndex ) ? EKRChainsawState::Sawing : EKRChainsawState::Engaged );
}

void AKRChainsaw::Saw( float deltaSeconds, const FTarget& target )
{
	// The index is compared as well, since trees of one kind can share a component: moving from
	// instance 4 to instance 5 starts the count again.
	if( target.Component != mSawingComponent || target.Instance != mSawingInstance )
	{
		StartNewSawing( target.Component, target.Instance );
	}
	if( !HasAnyFuel() )
	{
		StopSawing();
		return;
	}
	if( IsValidSawing( mSawingComponent, mSawingInstance ) )
	{
		// With mSawDownTreeTime at 2 and ticks of 0.5 seconds, three ticks return at 0.5, 1.0 and
		// 1.5, and the fourth fells the target.
		mSawingProgress += deltaSeconds;
		if( mSawingProgress < mSawDownTreeTime )
		{
			return;
		}
		FellTarget();
	}
	// Reached after felling and also when there is no valid target. Passing through Engaged
	// between two trees also lets the server's copy of a client's saw reset its progress, which
	// happens on leaving that state.
	ForgetTarget();
	if( mChainsawState != EKRChainsawState::Engaged )
	{
		TransitionToNewState( EKRChainsawState::Engaged );
	}
}

void AKRChainsaw::FellTarget()
{
	const FVector UseLocation = GetInstigatorCharacter()->GetCachedUseState().UseLocation;
	if( const UHierarchicalInstancedStaticMeshComponent* const Foliage = Cast<UHierarchicalInstancedStaticMeshComponent>( mSawingComponent ) )
	{
		const AKRFoliageRemovalSubsystem* const Subsystem = AKRFoliageRemovalSubsystem::Get( GetWorld() );
		FTransform Transform;
		if( Subsystem && Foliage->GetInstanceTransform( mSawingInstance, Transform, true ) )
		{
			// An instance index would not do as a name for the tree, because indices shift when
			// other instances are removed. The id is derived from the instance's place in the
			// world.
			const FFoliageInstanceStableId Id = Subsystem->GetStableInstanceId( Foliage, Transform );
			if( Id.IsValid() )
			{
				RemoveFoliageInstance( Id, UseLocation, Transform );
			}
		}
	}
	else if( IsChainsawableObject( mSawingComponent->GetOwner() ) )
	{
		RemoveChainsawableObject( mSawingComponent->GetOwner() );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Felling

void AKRChainsaw::Server_RemoveFoliageInstance_Implementation( FFoliageInstanceStableId stableId, FVector effectLocation, FTransform instanceTransform )
{
	RemoveFoliageInstance( stableId, effectLocation, instanceTransform );
}

void AKRChainsaw::RemoveFoliageInstance( const FFoliageInstanceStableId& stableId, const FVector& effectLocation, const FTransform& instanceTransform )
{
	if( !HasAuthority() )
	{
		Server_RemoveFoliageInstance( stableId, effectLocation, instanceTransform );
		return;
	}
	AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	AKRFoliageRemovalSubsystem* const Subsystem = AKRFoliageRemovalSubsystem::Get( GetWorld() );
	// This also runs for a request from a client, and by the time it arrives the saw may have been
	// put away, so the conditions are tested here on the server.
	if( !IsEquipped() || !Character || !Subsystem || !stableId.IsValid() || !AreNumbersFinite( effectLocation ) )
	{
		return;
	}
	const UHierarchicalInstancedStaticMeshComponent* const Component = Subsystem->GetHISM( stableId );
	if( !AKRFoliageRemovalSubsystem::HasIdentifier( Component, UKRFoliageIdentifier_Chainsawable::StaticClass() ) )
	{
		return;
	}
	const TArray<int32> Instances = AKRFoliageRemovalSubsystem::FindInstanceIdsForHashes( Component, { stableId.InstanceHash } );
	FTransform Transform;
	// The order of these conditions matters. The transform is read while the index still names
	// this tree, because RemoveCollateralFoliage needs its location later. Items are added only
	// after the removal has reported success, so an instance that is already gone yields nothing.
	if( Instances.IsEmpty() || !Component->GetInstanceTransform( Instances[ 0 ], Transform, true )
		|| !Subsystem->RemoveFoliageInstance( Character->GetKRPlayerController(), stableId )
		|| !UKRFoliageLibrary::TryAddToPlayerInventory( Character, Component, stableId.InstanceHash ) )
	{
		return;
	}
	BroadcastPickup( { { Component->GetStaticMesh(), effectLocation } }, Character->GetFoliagePickupProxy() );
	RemoveCollateralFoliage( *Subsystem, Transform.GetLocation() );
}

bool AKRChainsaw::CanPlayerPickupFoliageResourceForSeeds(
	const UHierarchicalInstancedStaticMeshComponent* component, TConstArrayView<uint32> locationHashes, TArray<FInventoryStack>& out_stacks ) const
{
	// The stacks filled in here cover all the given hashes together, so RemoveCollateralFoliage
	// either takes the whole group of one component or leaves it standing.
	return mIsAOEOn && UKRFoliageResourceUserData::MeshHasIdentifier( GetStaticMesh( component ), UKRFoliageIdentifier_Chainsawable::StaticClass() )
		&& UKRFoliageLibrary::CheckInventorySpaceAndGetStacks( GetInstigatorCharacter(), component, locationHashes, out_stacks );
}

// Called once the felled tree has been removed, so that the search around its location does not
// find it again.
void AKRChainsaw::RemoveCollateralFoliage( AKRFoliageRemovalSubsystem& subsystem, const FVector& location )
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	if( !mIsAOEOn || !Character->GetInventory() )
	{
		return;
	}
	TMap<UHierarchicalInstancedStaticMeshComponent*, TArray<int32>> InstancesInRange;
	subsystem.GetFoliageWithinRadius( location, mCollateralPickupRadius, InstancesInRange );
	TArray<FPickedUpInstance> Pickups;
	for( const auto& [ Component, Instances ] : InstancesInRange )
	{
		TArray<uint32> Hashes;
		for( const int32 Instance : Instances )
		{
			// Hashes and stacks are worked out before the removal, while the indices still name
			// the instances that were found.
			Hashes.Add( subsystem.GetStableInstanceId( Component, Instance ).InstanceHash );
		}
		TArray<FInventoryStack> Stacks;
		if( !CanPlayerPickupFoliageResourceForSeeds( Component, Hashes, Stacks ) )
		{
			continue;
		}
		TArray<FTransform> Removed;
		subsystem.RemoveFoliageInstances( Character->GetKRPlayerController(), Component, Instances, &Removed );
		Character->GetInventory()->AddStacks( Stacks );
		for( const FTransform& Transform : Removed )
		{
			Pickups.Add( { Component->GetStaticMesh(), Transform.GetLocation() } );
		}
	}
	if( !Pickups.IsEmpty() )
	{
		// The pickups of all components go out in one call rather than one for each plant.
		BroadcastPickup( Pickups, Character->GetFoliagePickupProxy() );
	}
}

void AKRChainsaw::Server_RemoveChainsawableObject_Implementation( UObject* chainsawable ) { RemoveChainsawableObject( chainsawable ); }

void AKRChainsaw::RemoveChainsawableObject( UObject* chainsawable )
{
	if( !HasAuthority() )
	{
		Server_RemoveChainsawableObject( chainsawable );
		return;
	}
	AActor* const Actor = Cast<AActor>( chainsawable );
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	// A null object or one that is not an actor ends here as well. So does an actor already marked
	// for destruction, so a second request for it hands out nothing.
	if( !IsEquipped() || !Character || !IsChainsawableObject( Actor ) )
	{
		return;
	}
	if( IsValid( Character->GetInventory() ) )
	{
		// The actor itself says what it yields, so it is asked before it is destroyed.
		Character->GetInventory()->AddStack( IKRChainsawableInterface::Execute_GetActorChainsawReturn( Actor ), true );
	}
	Actor->Destroy();
}

void AKRChainsaw::BroadcastPickup_Implementation( const TArray<FPickedUpInstance>& pickups, AKRFoliagePickup* foliagePickupProxy )
{
	for( const FPickedUpInstance& Pickup : pickups )
	{
		if( foliagePickupProxy && Pickup.InstanceMesh )
		{
			foliagePickupProxy->PlayPickupEffect( UKRFoliageResourceUserData::Find( Pickup.InstanceMesh ), Pickup.Location );
		}
	}
}
