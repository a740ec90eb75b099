/*
 * Works out what the use key would act on and carries out the use. UpdateBestUsableActor traces
 * along the player's view through FUseSearch, caches the component, location and use state, and
 * hands the actor to SetBestUsableActor, which tells the old and new actors about the change.
 * OnUse and OnUseStop rely on that cached actor and state, so an update has to come before a use,
 * as in Server_OnUse_Implementation. The crosshair state is derived from the same actor. Foliage
 * has no actor of its own to use, so the shared mFoliagePickupProxy stands in for it.
 */
#include "Character/KRCharacterPlayer.h"

#include "Buildables/KRBuildableConveyorBelt.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Equipment/KRChainsaw.h"
#include "Equipment/KRChainsawableInterface.h"
#include "Equipment/KRWeapon.h"
#include "GameFramework/SpringArmComponent.h"
#include "Hologram/HologramHelpers.h"
#include "Player/KRPlayerController.h"
#include "Resources/KRResourceDescriptor.h"
#include "Resources/KRResourceNode.h"
#include "UI/KRHUD.h"
#include "WheeledVehicles/KRVehicle.h"
#include "World/KRFoliagePickup.h"
#include "World/KRFoliageRemovalSubsystem.h"
#include "World/KRFoliageResourceUserData.h"

static constexpr ECollisionChannel UseTraceChannel = ECC_GameTraceChannel13;

/** The best usable actor may also be one that only a chainsaw works on, and that has none of the useable functions. */
static bool HasUseableInterface( const AActor* actor )
{
	return IsValid( actor ) && actor->GetClass()->ImplementsInterface( UKRUseableInterface::StaticClass() );
}

static bool IsChainsawableActor( const AActor* actor )
{
	return IsValid( actor ) && actor->GetClass()->ImplementsInterface( UKRChainsawableInterface::StaticClass() )
		&& IKRChainsawableInterface::Execute_IsChainsawable( actor );
}

/** Returns whether the actor is only chosen when nothing else along the view qualifies. */
static bool IsLastChoiceForUse( const AActor& actor )
{
	// Climbs past Blueprint classes to the nearest native one. A Blueprint child of
	// AKRResourceNode therefore counts as a last choice, while a C++ subclass of it does not.
	const UClass* Class = actor.GetClass();
	while( !Class->HasAnyClassFlags( CLASS_Native ) )
	{
		Class = Class->GetSuperClass();
	}
	return Class == AKRResourceNode::StaticClass();
}

// ---------------------------------------------------------------------------------------------------------------------
// Choosing the best usable actor

/** Searches along a character's view for what the use key would act on. */
class FUseSearch
{
public:
	/** What the view has found. The actor is null for nothing, and for foliage under a chainsaw. */
	struct FTarget
	{
		AActor* Actor = nullptr;
		UPrimitiveComponent* Component = nullptr;
		FVector Location = FVector::ZeroVector;
	};

	explicit FUseSearch( AKRCharacterPlayer& character )
		: Character( character )
	{}

	FTarget FindTarget( const FVector& viewLocation, const FRotator& viewRotation );

	/** Returns how far the camera is behind the character. */
	static float GetBoomLength( const AKRCharacterPlayer& character );

private:
	/** Returns the target if a hit qualifies. The actor is that of the hit, or the owner of the instance that was hit. */
	TOptional<FTarget> ExamineHit( const FHitResult& hit, AActor* actor );
	FTarget FindPickableFoliage( const FVector& start, const FVector& end );

	AKRCharacterPlayer& Character;
};

// The largest override among the equipment replaces the base distance when it is larger, and the
// camera boom is added so that reach counts from the character. With a base of 300, an override of
// 500 and a boom of 400, the result is 900. In fly mode the same base gives 300 * 20 = 6000,
// without override or boom.
float AKRCharacterPlayer::GetUseDistance() const
{
	constexpr float FlyingReachFactor = 20.f;
	if( CheatToggleFlyModeIsActive() )
	{
		return mUseDistance * FlyingReachFactor;
	}
	float Distance = mUseDistance;
	for( const AKREquipment* const Equipment : mActiveEquipments )
	{
		if( IsValid( Equipment ) )
		{
			Distance = FMath::Max( Distance, Equipment->GetCharacterUseDistanceOverride() );
		}
	}
	return Distance + FUseSearch::GetBoomLength( *this );
}

float FUseSearch::GetBoomLength( const AKRCharacterPlayer& character )
{
	const APlayerController* const PlayerController = Cast<APlayerController>( character.GetController() );
	// Here the spring arm belongs to the camera that is really in use, or there is no player whose
	// view could be asked.
	if( !PlayerController || character.IsLocallyControlled() )
	{
		return character.mSpringArmComponent->TargetArmLength;
	}
	// The server's boom follows neither the camera nor the eyes of a remote player, but its trace starts at the view point that he reports.
	FVector ViewLocation;
	FRotator ViewRotation;
	PlayerController->GetPlayerViewPoint( ViewLocation, ViewRotation );
	// Rebuilds the eye position in the character's own space, so it turns and moves with him.
	const FVector Eyes = character.GetActorTransform().TransformPosition( FVector( character.mDefaultSpringArmOffsetX, 0.0, character.mTargetCameraHeight ) );
	// The cap bounds what a distant view point can add to the reach: with a default camera
	// distance of 400, a camera 250 away adds 250 and one 1000 away adds 400.
	return FMath::Min( float( FVector::Dist( Eyes, ViewLocation ) ), character.mCameraDistanceDefault3P );
}

bool AKRCharacterPlayer::IsTravellingInHyperTube() const { return GetKRMovementComponent() && GetKRMovementComponent()->IsInHyperPipe(); }

// The movement component is tested separately because IsTravellingInHyperTube returns false
// without one, which would otherwise read as free to interact.
bool AKRCharacterPlayer::CanInteractWithEnvironment() const { return !IsRagdolled() && GetKRMovementComponent() && !IsTravellingInHyperTube(); }

// A false result makes UpdateBestUsableActor work with an empty target, so the current actor is
// let go rather than kept.
bool AKRCharacterPlayer::CanPickBestUsableActor() const
{
	if( !IsAliveAndWell() || IsTravellingInHyperTube() || IsRagdolled() || mDrivenVehicle || mPortalData.Valid || IsInStartingPod() )
	{
		return false;
	}
	const AKRHUD* const HUD = AKRHUD::GetOfLocalPawn( *this );
	const AKREquipment* const Held = GetEquipmentInSlot( EEquipmentSlot::ES_ARMS );
	if( ( HUD && HUD->GetTavriMode() ) || ( IsValid( Held ) && !Held->CanPickBestUsableActor() ) )
	{
		return false;
	}
	// An unbound delegate has no say, and Execute must not be called on it. A single bound
	// delegate that returns false is enough to forbid the pick.
	const auto Vetoes = []( const FCanPickBestUsableActorDelegate& delegate ) { return delegate.IsBound() && !delegate.Execute(); };
	return !mCanPickBestUsableActorDelegate.ContainsByPredicate( Vetoes );
}

// Tries the actor first and the foliage instance second. Accepting foliage also writes it into the
// shared proxy, which is harmless to the search because FindTarget stops at the first accepted
// hit.
TOptional<FUseSearch::FTarget> FUseSearch::ExamineHit( const FHitResult& hit, AActor* actor )
{
	const bool HoldsChainsaw = AKRChainsaw::DoesPlayerHaveChainsawEquipped( &Character );
	if( ( HasUseableInterface( actor ) && IKRUseableInterface::Execute_IsUseable( actor ) ) || ( HoldsChainsaw && IsChainsawableActor( actor ) ) )
	{
		return FTarget{ actor, hit.GetComponent(), hit.ImpactPoint };
	}

	UHierarchicalInstancedStaticMeshComponent* const Foliage = Cast<UHierarchicalInstancedStaticMeshComponent>( hit.GetComponent() );
	// Under a chainsaw this test wins, so foliage that could be both sawn and picked up is treated
	// as sawn and yields no actor.
	const bool IsSawn = HoldsChainsaw && AKRFoliageRemovalSubsystem::HasIdentifier( Foliage, UKRFoliageIdentifier_Chainsawable::StaticClass() );
	const bool IsPickable = IsSawn || AKRFoliageRemovalSubsystem::HasIdentifier( Foliage, UKRFoliageIdentifier_Pickupable::StaticClass() );
	if( !IsPickable || !Character.mFoliagePickupProxy )
	{
		return {};
	}
	// The chainsaw reads the instance from the proxy, which must not be used by hand then.
	Character.mFoliagePickupProxy->SetPickupData( Foliage, hit.Item, &Character );
	// Even with a null actor the component and location are filled in, and UpdateBestUsableActor
	// copies both into the cached use state.
	return FTarget{ IsSawn ? nullptr : Character.mFoliagePickupProxy.Get(), Foliage, hit.ImpactPoint };
}

FUseSearch::FTarget FUseSearch::FindPickableFoliage( const FVector& start, const FVector& end )
{
	const AKRFoliageRemovalSubsystem* const Subsystem = AKRFoliageRemovalSubsystem::Get( Character.GetWorld() );
	UHierarchicalInstancedStaticMeshComponent* Foliage = nullptr;
	int32 Instance = INDEX_NONE;
	FVector Location = FVector::ZeroVector;
	// The three output variables are used only after GetLookAtFoliage returns true. Otherwise the
	// proxy keeps its earlier data and the empty target is returned.
	if( !Subsystem || !Character.mFoliagePickupProxy
		|| !Subsystem->GetLookAtFoliage( start, end, UKRFoliageIdentifier_Pickupable::StaticClass(), Foliage, Instance, Location ) )
	{
		return {};
	}
	Character.mFoliagePickupProxy->SetPickupData( Foliage, Instance, &Character );
	return { Character.mFoliagePickupProxy, Foliage, Location };
}

FUseSearch::FTarget FUseSearch::FindTarget( const FVector& viewLocation, const FRotator& viewRotation )
{
	const FVector TraceEnd = viewLocation + viewRotation.Vector() * Character.GetUseDistance();
	TArray<FHitResult> Hits;
	// A multi trace returns the overlaps along the line up to and including the first blocking
	// hit, nearest first. The character is ignored, since the view line may start behind him and
	// pass through his body.
	Character.GetWorld()->LineTraceMultiByChannel(
		Hits, viewLocation, TraceEnd, UseTraceChannel, FCollisionQueryParams( SCENE_QUERY_STAT( UseTrace ), false, &Character ) );

	FVector LookEnd = TraceEnd;
	// The first pass skips last choices and the second looks at them. With a resource node at 200
	// and a usable machine at 300, the machine wins although it is farther away; if the machine
	// does not qualify, the second pass takes the node.
	for( const bool TakesLastChoices : { false, true } )
	{
		for( const FHitResult& Hit : Hits )
		{
			AActor* const Actor = FHologramHelpers::GetHitActor( Hit );
			// A hit without an actor belongs to neither group and is examined in both passes.
			if( Actor && IsLastChoiceForUse( *Actor ) != TakesLastChoices )
			{
				continue;
			}
			if( const TOptional<FTarget> Target = ExamineHit( Hit, Actor ) )
			{
				return *Target;
			}
			// Shortens the foliage search to a hit that was examined and refused. If a wall at 300
			// is the sole hit within a reach of 500, plants are sought up to 300 and not behind
			// the wall.
			LookEnd = Hit.Location;
		}
	}
	// Small plants have no collision, so the trace does not find them.
	return FindPickableFoliage( viewLocation, LookEnd.IsZero() ? TraceEnd : LookEnd );
}

void AKRCharacterPlayer::UpdateBestUsableActor()
{
	const APlayerController* const PlayerController = Cast<APlayerController>( GetController() );
	// Leaves the former target and use state untouched when there is no player controller or no
	// proxy.
	if( !IsValid( PlayerController ) || !IsValid( mFoliagePickupProxy ) )
	{
		return;
	}
	FVector ViewLocation;
	FRotator ViewRotation;
	PlayerController->GetPlayerViewPoint( ViewLocation, ViewRotation );
	// Runs before the permission check, so it gets the view even while no actor may be picked.
	UpdateBonk( ViewRotation, ViewLocation );
	const FUseSearch::FTarget Target = CanPickBestUsableActor() ? FUseSearch( *this ).FindTarget( ViewLocation, ViewRotation ) : FUseSearch::FTarget();

	// Must be saved before the new component and location are written, because SetBestUsableActor
	// passes this copy to the old actor when it stops being looked at.
	mPreviousCachedUseState = mCachedUseState;
	mCachedUseState.UseComponent = Target.Component;
	mCachedUseState.UseLocation = Target.Location;
	const AActor* const Previous = mBestUsableActor;
	SetBestUsableActor( Target.Actor );

	bool HasChanged = mBestUsableActor != Previous;
	if( HasUseableInterface( mBestUsableActor ) )
	{
		IKRUseableInterface::Execute_UpdateUseState( mBestUsableActor, this, Target.Location, Target.Component, mCachedUseState );
		// The same actor may change its text while it is being looked at, and that alone is reason
		// enough to broadcast.
		HasChanged = HasChanged || ( IsLocallyControlled() && RefreshLookAtDescription() );
	}
	if( HasChanged )
	{
		TriggerBestUsableActorDelegate();
	}
}

// Needs a best usable actor that implements the use interface, which the caller has checked.
bool AKRCharacterPlayer::RefreshLookAtDescription()
{
	FText Description = IKRUseableInterface::Execute_GetLookAtDecription( mBestUsableActor, this, mCachedUseState );
	// The comparison has to come before the move, which may leave Description empty.
	const bool HasChanged = !Description.EqualTo( mCachedLookAtDescription );
	mCachedLookAtDescription = MoveTemp( Description );
	return HasChanged;
}

void AKRCharacterPlayer::TriggerBestUsableActorDelegate() { mOnBestUseableActorUpdated.Broadcast( IsValid( mBestUsableActor ), mBestUsableActor ); }

void AKRCharacterPlayer::SetBestUsableActor( AActor* newBestUsableActor )
{
	// Without this return, the old and new actor would get stop and start calls on each update.
	if( newBestUsableActor == mBestUsableActor )
	{
		return;
	}
	// Also leaves out an actor that has been destroyed meanwhile and one that only a chainsaw
	// works on.
	if( HasUseableInterface( mBestUsableActor ) )
	{
		if( mHasStartedLooking ) // By now, the player may control a vehicle in place of this body.
		{
			IKRUseableInterface::Execute_StopIsLookedAt( mBestUsableActor, this, mPreviousCachedUseState );
		}
		// Ends a use in progress. It reads mBestUsableActor, so it must run before the new actor
		// is assigned.
		OnUseStop();
		// When the old target is another player character, the server tells that player's client
		// that the revival is over.
		if( AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>( mBestUsableActor ); Body && HasAuthority() )
		{
			Body->Client_ReviveEnded();
		}
	}

	mBestUsableActor = newBestUsableActor;
	// Remembers that the start call was made, so that the stop call is made for the same actor
	// even if local control is lost in between.
	mHasStartedLooking = HasUseableInterface( mBestUsableActor ) && IsLocallyControlled();
	if( mHasStartedLooking )
	{
		IKRUseableInterface::Execute_StartIsLookedAt( mBestUsableActor, this, mCachedUseState );
	}
	// Follows the assignment because GetActiveCrosshairState reads the new actor.
	UpdateHUDCrosshair();
}

bool AKRCharacterPlayer::CanBePickedUp( const FHitResult& hitResult ) const
{
	const UInstancedStaticMeshComponent* const Instances = Cast<UInstancedStaticMeshComponent>( hitResult.GetComponent() );
	// For instanced meshes Item is the index of the instance, and INDEX_NONE means that no single
	// instance was hit.
	return IsValid( hitResult.GetActor() ) && IsValid( Instances ) && hitResult.Item != INDEX_NONE
		&& UKRFoliageResourceUserData::MeshHasIdentifier( Instances->GetStaticMesh(), nullptr );
}

// ---------------------------------------------------------------------------------------------------------------------
// Using it

bool AKRCharacterPlayer::CanUseBestUsableActor() const
{
	// Judges by the use state cached at the last update, not by asking the actor again.
	return IsAliveAndWell() && HasUseableInterface( mBestUsableActor ) && UKRUseState::CanUseInState( mCachedUseState.State ) && !GetDisabledInputGate().mUse;
}

void AKRCharacterPlayer::OnUse()
{
	if( CanUseBestUsableActor() && !IsBuildGunEquipped() )
	{
		IKRUseableInterface::Execute_OnUse( mBestUsableActor, this, mCachedUseState );
	}
}

void AKRCharacterPlayer::OnUseStop()
{
	// The build gun is not tested here, unlike in OnUse, so a use begun before it was drawn can
	// still be ended.
	if( CanUseBestUsableActor() )
	{
		IKRUseableInterface::Execute_OnUseStop( mBestUsableActor, this, mCachedUseState );
	}
}

bool AKRCharacterPlayer::Server_OnUse_Validate() { return true; }

// The client sends no target. The server finds its own from the reported view, and OnUse then
// applies the same checks as on the client.
void AKRCharacterPlayer::Server_OnUse_Implementation()
{
	UpdateBestUsableActor(); // The player may have turned to it since the last frame.
	OnUse();
}

bool AKRCharacterPlayer::Server_OnUseReleased_Validate() { return true; }

// Makes no new search, so the release goes to the current target. If an update has replaced that
// target, SetBestUsableActor has already called OnUseStop for the old one.
void AKRCharacterPlayer::Server_OnUseReleased_Implementation() { OnUseStop(); }

// ---------------------------------------------------------------------------------------------------------------------
// The crosshair

ECrosshairState AKRCharacterPlayer::GetActiveCrosshairState() const
{
	// Treats an actor that is being destroyed like no actor.
	const AActor* const Actor = IsValid( mBestUsableActor ) ? mBestUsableActor.Get() : nullptr;
	// Comes before the build gun, so a node that cannot be mined by hand shows the default
	// crosshair even while building.
	if( const AKRResourceNodeBase* const Node = Cast<AKRResourceNodeBase>( Actor ); Node && !UKRResourceDescriptor::CanBeHandMined( Node->GetResourceClass() ) )
	{
		return ECrosshairState::ECS_Default;
	}
	if( const TOptional<ECrosshairState> BuildGunState = GetBuildGunCrosshairState() )
	{
		return *BuildGunState;
	}
	if( !Actor )
	{
		const bool IsArmed = mActiveEquipments.ContainsByPredicate( []( const AKREquipment* equipment ) { return Cast<AKRWeapon>( equipment ) != nullptr; } );
		return IsArmed ? ECrosshairState::ECS_Weapon : ECrosshairState::ECS_Default;
	}
	if( Actor->IsA<AKRBuildable>() )
	{
		return Actor->IsA<AKRBuildableConveyorBelt>() ? ECrosshairState::ECS_Default : ECrosshairState::ECS_GeneralUse;
	}
	if( Actor->IsA<AKRVehicle>() )
	{
		return ECrosshairState::ECS_Vehicle;
	}
	// An actor without the use interface, such as one that only a chainsaw works on, gets the
	// pick-up crosshair. One that has the interface but is not useable now gets the default.
	return HasUseableInterface( Actor ) && !IKRUseableInterface::Execute_IsUseable( Actor ) ? ECrosshairState::ECS_Default : ECrosshairState::ECS_PickUp;
}

void AKRCharacterPlayer::UpdateHUDCrosshair()
{
	if( AKRHUD* const HUD = AKRHUD::GetOfLocalPawn( *this ) )
	{
		HUD->UpdateCrosshairState( this );
	}
}
