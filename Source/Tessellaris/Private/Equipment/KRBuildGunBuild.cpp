/*
 * Turns the active recipe into a hologram, keeps it where the gun points, and sends a construct
 * request when the last build step is done. SetActiveRecipe swaps the hologram, TickState places
 * and validates it in each frame, and the fire input takes it through its steps. The server and
 * the player's machine each run a hologram of their own, but only the player's machine sends the
 * request and decides to leave the state. The player's rotation outlives each hologram in
 * mSavedScrollRotation, without the part that came from his view. A recipe may be set before the
 * state is active, and the hologram then exists before BeginState.
 */
#include "Equipment/KRBuildGunBuild.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSettings.h"
#include "Buildables/KRBuildable.h"
#include "Buildables/KRDismantleInterface.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/BoxComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGunTargets.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "HAL/IConsoleManager.h"
#include "Hologram/KRBlueprintHologram.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "InputMappingContext.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRRecipe.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Resources/KRBuildingDescriptor.h"
#include "Resources/KRVehicleDescriptor.h"
#include "TimerManager.h"
#include "WheeledVehicles/KRVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildGunBuild )

static TAutoConsoleVariable<bool> CVarDebugServerHologramCorrection( TEXT( "KRBuildGunBuild.DebugServerHologramCorrection" ), false,
	TEXT(
		"When set to 1, makes the server stop simulating the hologram placement, and trust the client building the hologram to replicate the correct data using the construction message." ),
	ECVF_Cheat );

static TAutoConsoleVariable<float> CVarHoldTimeHologramLocking(
	TEXT( "kr.HoldTimeHologramLocking" ), 0.3f, TEXT( "Used to decide how long build can be hold to enable Holo locking." ), ECVF_Cheat );

static float GHologramInstanceConverterRadius = 1150.f;
static FAutoConsoleVariableRef CVarHologramInstanceConverterRadius( TEXT( "KR.Lightweight.HologramInstanceConverterRadius" ), GHologramInstanceConverterRadius,
	TEXT( "The radius each hologram has to convert Lightweight Buildable instances into full buildable actors." ) );

namespace
{
	/** For this many seconds after a press the hologram stays where it is, so that the release of a click is not taken for the end of a drag. */
	constexpr float BuildClickDuration = 0.15f;

	/** From these values of the user's rotation mode on, the hologram turns with the view when it spawns, and in every frame. */
	constexpr int32 RotationModeAtSpawn = 1;
	constexpr int32 RotationModeAlways = 2;

	TSubclassOf<UKRRecipe> GetLoadedBlueprintRecipe() { return UKRBlueprintSettings::Get()->mBlueprintRecipeClass.Get(); }
}

void UKRBuildGunStateBuild::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRBuildGunStateBuild, mIsUsingPressAndReleaseAsBuildSteps );
}

// --- Life cycle ---

void UKRBuildGunStateBuild::BeginState_Implementation()
{
	Super::BeginState_Implementation();
	ChangeGuidelineSnapMode( false );
	if( !HasAuthority() )
	{
		// This setting is not among the replicated properties, so the server knows it only from
		// this RPC.
		Server_SetUseAutomaticClearanceSnapping( mUseAutomaticClearanceSnapping );
	}
	// This recipe was set while the state was inactive. If it is still the active one,
	// SetActiveRecipe returns early and the hologram stays, except for the blueprint recipe, which
	// gets a new one.
	if( mPendingRecipe )
	{
		SetActiveRecipe( mPendingRecipe );
	}
}

void UKRBuildGunStateBuild::EndState_Implementation()
{
	SetHologramMappingContextBound( false );
	StopPlacing();

	// The bindings go now, so the releases of the keys that are held would never arrive.
	GetBuildGun()->GetWorldTimerManager().ClearTimer( mNudgeTimer );
	mNudgeInput = FVector::ZeroVector;
	mIsHotbarSampleHeld = false;
	ReleaseBuildInput();

	Super::EndState_Implementation();
}

void UKRBuildGunStateBuild::StopPlacing()
{
	// While a construction is under way, the hologram and the recipe have to stay as they are.
	if( mIsConstructing )
	{
		return;
	}
	RemoveHologram();
	// Shows the building again that the hologram was replacing. Without this it would stay hidden
	// after the gun is put away.
	SetUpgradedActor( nullptr );
	// The hologram is gone by now, so this only clears the recipe and tells the listeners.
	SetActiveRecipe( nullptr );
	KRBuildGunTargets::RemoveInstanceConverter( mInstanceConverterInstigator );
}

// --- What is being built ---

void UKRBuildGunStateBuild::SetActiveRecipe( TSubclassOf<UKRRecipe> recipe )
{
	// The blueprint recipe stands for any blueprint, so it may be another building each time.
	if( recipe == mActiveRecipe && recipe != GetLoadedBlueprintRecipe() )
	{
		return;
	}
	if( !IsActive() )
	{
		mPendingRecipe = recipe;
	}

	// The old hologram is only taken out here and destroyed further down, because the new one
	// still has to take over from it.
	AKRHologram* const OldHologram = ReleaseHologram();
	mActiveRecipe = recipe;
	if( recipe )
	{
		// Clearing the recipe does not reach this line, so mLastRecipe remembers what was built
		// last.
		mLastRecipe = recipe;
		SpawnHologram();
		if( mHologram && OldHologram )
		{
			// Keeps the rotation that SpawnHologram has set. If the new hologram stands at 90 and
			// reads 135 after the replacement, the call below adds 90 - 135 = -45, which brings it
			// back to 90.
			const int32 ScrollRotation = mHologram->GetScrollRotateValue();
			mHologram->ReplaceHologram( OldHologram, true );
			// The old hologram's value still contains its own part from the player's view.
			mHologram->AddScrollRotation( ScrollRotation - mHologram->GetScrollRotateValue() );
		}
		// Starts without these hits. The next tick of the hologram allows them again if it needs
		// them.
		GetBuildGun()->SetAllowRayClearanceHit( false );
		GetBuildGun()->SetAllowRayBlueprintProxyHit( false );
	}
	DestroyHologram( OldHologram );

	OnActiveDescriptorChanged();
	GetBuildGun()->mOnRecipeChanged.Broadcast( recipe );
	if( AKRPlayerState* const PlayerState = recipe ? GetPlayerState() : nullptr )
	{
		PlayerState->RemoveRecipe( recipe );
	}
}

TSubclassOf<UKRItemDescriptor> UKRBuildGunStateBuild::GetDescriptor() const
{
	return mActiveRecipe ? UKRRecipe::GetDescriptorForRecipe( mActiveRecipe ) : nullptr;
}

// The first check is needed because without a recipe, and with no blueprint recipe to be had, two
// nulls would compare as equal.
bool UKRBuildGunStateBuild::IsBlueprintRecipeActive() const { return mActiveRecipe && mActiveRecipe == GetLoadedBlueprintRecipe(); }

void UKRBuildGunStateBuild::SetActiveBlueprintDescriptor( UKRBlueprintDescriptor* descriptor )
{
	mActiveBlueprintDescriptor = UKRBlueprintDescriptor::RequireBuildable( descriptor );
	// A null descriptor clears the active blueprint but leaves the last one remembered.
	if( mActiveBlueprintDescriptor )
	{
		mLastBlueprintDescriptor = mActiveBlueprintDescriptor;
	}
}

void UKRBuildGunStateBuild::OnRecipeSampled_Implementation( TSubclassOf<UKRRecipe> recipe ) { GetBuildGun()->GotoBuildState( recipe ); }

bool UKRBuildGunStateBuild::IsValidBuildingSample( AKRBuildable* buildable ) const
{
	return Super::IsValidBuildingSample( buildable ) && buildable->GetBuiltWithRecipe() != mActiveRecipe;
}

bool UKRBuildGunStateBuild::IsValidVehicleSample( AKRVehicle* vehicle ) const
{
	return Super::IsValidVehicleSample( vehicle ) && vehicle->GetBuiltWithRecipe() != mActiveRecipe;
}

// --- The hologram ---

void UKRBuildGunStateBuild::SpawnHologram()
{
	AKRBuildGun* const BuildGun = GetBuildGun();
	const UClass* const Descriptor = GetDescriptor();
	// A recipe for anything other than a building or a vehicle becomes active without a hologram.
	const bool IsPlaceable = Descriptor && ( Descriptor->IsChildOf<UKRBuildingDescriptor>() || Descriptor->IsChildOf<UKRVehicleDescriptor>() );

	// A hotkey sets the recipe before the gun is equipped, and so before it has an instigator.
	APawn* const Builder = BuildGun->GetInstigator() ? BuildGun->GetInstigator() : Cast<APawn>( BuildGun->GetOwner() );
	mHologram = IsPlaceable ? AKRHologram::SpawnHologramFromRecipe( mActiveRecipe, BuildGun, BuildGun->GetPlacementLocation(), Builder ) : nullptr;
	mAppliedPlayerRelativeRotation = 0;
	if( mHologram )
	{
		mHologram->SetSnapToGuideLines( mSnapToGuideLines );
		mHologram->SetUseAutomaticClearanceSnapping( mUseAutomaticClearanceSnapping );
		// AddScrollRotation takes a difference, so the current value is subtracted to arrive at
		// the saved one. The part from the view comes on top of it in the next line.
		mHologram->AddScrollRotation( mSavedScrollRotation - mHologram->GetScrollRotateValue() );
		ApplyPlayerRelativeRotation( *mHologram, RotationModeAtSpawn );
		if( AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() ) )
		{
			// DestroyHologram removes this entry again, so a hologram has to be destroyed through
			// it and not with a plain Destroy().
			Lightweights->AddInstanceConverterInstigator( GHologramInstanceConverterRadius, mHologram, BuildGun->GetActorTransform() );
		}
	}

	// Only the player's machine chooses the mode, as SetCurrentBuildGunMode sends it on to the
	// server.
	if( IsLocallyControlled() )
	{
		BuildGun->SetCurrentBuildGunMode( GetInitialBuildGunMode() );
	}
	// Also runs without a hologram, so that the mapping context of a locked predecessor is taken
	// away.
	OnHologramLockStateChanged( mHologram, mHologram && mHologram->IsHologramLocked() );
}

// Takes the hologram out of the state without destroying it, so the caller has to pass the result
// to DestroyHologram.
AKRHologram* UKRBuildGunStateBuild::ReleaseHologram()
{
	CleanupHologramClearanceDetection();
	AKRHologram* const Hologram = GetHologram();
	if( Hologram )
	{
		// Saves only what the player has scrolled himself. Of a rotation of 135 with 90 from his
		// view, 45 is kept, and the next hologram adds the view of that moment.
		mSavedScrollRotation = Hologram->GetScrollRotateValue() - mAppliedPlayerRelativeRotation;
	}
	mAppliedPlayerRelativeRotation = 0;
	mHologram = nullptr;
	return Hologram;
}

void UKRBuildGunStateBuild::DestroyHologram( AKRHologram* hologram ) const
{
	if( !hologram )
	{
		return;
	}
	if( AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() ) )
	{
		Lightweights->RemoveInstanceConverterInstigator( hologram );
	}
	hologram->OnInvalidHitResult();
	hologram->SetActorHiddenInGame( true );
	hologram->Destroy();
}

void UKRBuildGunStateBuild::RemoveHologram() { DestroyHologram( ReleaseHologram() ); }

void UKRBuildGunStateBuild::BeginNextPlacement()
{
	// A new preview of the same blueprint would show the same buildings, and take longer to make than the buildings themselves.
	AKRBlueprintHologram* const Blueprint = Cast<AKRBlueprintHologram>( GetHologram() );
	// IsValid keeps two null descriptors from passing as the same blueprint.
	if( Blueprint && IsValid( mActiveBlueprintDescriptor ) && Blueprint->GetBlueprintDescriptor() == mActiveBlueprintDescriptor )
	{
		Blueprint->LockHologramPosition( false );
		ApplyPlayerRelativeRotation( *Blueprint, RotationModeAtSpawn );
		return;
	}
	// The rotation survives this, because ReleaseHologram saves it and SpawnHologram applies it
	// again.
	RemoveHologram();
	SpawnHologram();
}

// Unlike BeginNextPlacement, this makes a new hologram even for the same blueprint, since the old
// one has steps or changes that must go.
void UKRBuildGunStateBuild::ResetHologram()
{
	if( !GetHologram() )
	{
		return;
	}
	if( IsLocallyControlled() )
	{
		OnResetHologram();
	}
	RemoveHologram();
	SpawnHologram();
}

TArray<FItemAmount> UKRBuildGunStateBuild::GetHologramCost() const
{
	// An empty result means either that building is free or that there is no hologram. Only the
	// second case is logged.
	if( !GetHologram() )
	{
		UE_LOG( LogBuildGun, Warning, TEXT( "(%d) %s::GetHologramCost failed cause no hologram spawned." ), int32( GetBuildGun()->GetNetMode() ), *GetName() );
		return {};
	}
	return IsBuildingFree() ? TArray<FItemAmount>() : mHologram->GetCost( true );
}

float UKRBuildGunStateBuild::GetBuildGunRangeOverride_Implementation() const { return GetHologram() ? mHologram->GetBuildGunRangeOverride() : -1.f; }

void UKRBuildGunStateBuild::OnZoopUpdated_Implementation( float currentZoop, float maxZoop, const FVector& zoopLocation )
{
	OnZoopUpdatedDelegate.Broadcast( currentZoop, maxZoop, zoopLocation );
}

// --- The frame ---

void UKRBuildGunStateBuild::TickState_Implementation( float deltaTime )
{
	if( mIsPlacementRefused )
	{
		mIsPlacementRefused = false;
		BeginNextPlacement();
	}
	if( mIsBuildInputHeld )
	{
		mLockHoldTime += deltaTime;
		// On a gamepad one button both builds and locks. Held for 0.3 seconds by default, it
		// toggles the lock here, and ReleaseBuildInput then makes the later release do nothing. If
		// it is let go after 0.1 seconds, the release takes a build step instead.
		if( mLockHoldTime >= CVarHoldTimeHologramLocking.GetValueOnGameThread() && IsUsingController() )
		{
			ToggleHologramPositionLock();
			ReleaseBuildInput();
		}
	}

	const bool IsLeftToClient = !IsLocallyControlled() && CVarDebugServerHologramCorrection.GetValueOnGameThread();
	const bool IsClicking = mIsUsingPressAndReleaseAsBuildSteps && mIsBuildInputHeld && mLockHoldTime <= BuildClickDuration;
	if( GetHologram() && !IsLeftToClient && !IsClicking )
	{
		TickHologram( *mHologram );
	}
	UpdateClearanceData();
}

void UKRBuildGunStateBuild::TickHologram( AKRHologram& hologram )
{
	const AKRBuildGun* const BuildGun = GetBuildGun();
	// The gun has already traced in this frame, so the switches take effect with the trace of the
	// next one.
	UpdateTraceSwitches();
	MoveAimConverter();
	PlaceHologram( hologram, BuildGun->GetHitResult(), BuildGun->GetTraceSwitches().Clearance );

	// A hidden hologram replaces nothing, so the building that it was upgrading is shown again.
	AActor* const Target = hologram.IsHidden() ? nullptr : hologram.GetUpgradedActor();
	// An actor without the interface is not taken over, because the build step calls
	// Execute_CanDismantle on the upgraded actor, and that call needs the interface.
	if( !Target || KRBuildGunTargets::HasDismantleInterface( *Target ) )
	{
		SetUpgradedActor( Target );
	}

	ApplyPlayerRelativeRotation( hologram, RotationModeAlways );
	// Comes last, so that it judges the hologram after it has been placed and turned.
	hologram.ValidatePlacementAndCost( BuildGun->GetInventory() );
}

void UKRBuildGunStateBuild::UpdateTraceSwitches()
{
	if( !GetHologram() )
	{
		return;
	}

	// The data is collected only to learn whether there is any. A hologram without clearance of
	// its own, or with both kinds of snapping off, does not need the trace to stop at that of
	// others.
	TArray<const FKRClearanceData*> Clearance;
	if( mHologram->UsesBuildClearanceOverlapSnapping() && ( mSnapToGuideLines || mUseAutomaticClearanceSnapping ) )
	{
		mHologram->GetClearanceData( Clearance );
	}
	const AKRBlueprintHologram* const BlueprintHologram = Cast<AKRBlueprintHologram>( mHologram );

	AKRBuildGun* const BuildGun = GetBuildGun();
	BuildGun->SetAllowRayClearanceHit( !Clearance.IsEmpty() );
	BuildGun->SetAllowRayBlueprintProxyHit( BlueprintHologram && BlueprintHologram->ShouldBuildGunHitProxies() );
	BuildGun->SetAllowRayWireMeshHit( mHologram->ShouldBuildGunHitWireMeshes() );
}

void UKRBuildGunStateBuild::MoveAimConverter()
{
	// This converter follows the aim, in addition to the one that SpawnHologram adds for the
	// hologram itself. It starts at the hologram and stays where it was while the trace hits
	// nothing.
	if( !mInstanceConverterInstigator )
	{
		mInstanceConverterInstigator = KRBuildGunTargets::AddInstanceConverter( GetWorld(), GHologramInstanceConverterRadius, mHologram->GetActorTransform() );
	}

	// A trace that hits nothing has no location.
	if( const FHitResult& Hit = GetBuildGun()->GetHitResult(); Hit.bBlockingHit )
	{
		KRBuildGunTargets::MoveInstanceConverter( mInstanceConverterInstigator, Hit.Location );
	}
}

void UKRBuildGunStateBuild::PlaceHologram( AKRHologram& hologram, const FHitResult& hit, bool allowClearanceHit )
{
	hologram.ResetConstructDisqualifiers();
	// A locked hologram ignores the aim: only its nudge location is applied, and whether it is
	// hidden does not change.
	if( hologram.IsHologramLocked() )
	{
		hologram.PreHologramPlacement( hit );
		hologram.SetHologramNudgeLocation();
		hologram.PostHologramPlacement( hit );
		return;
	}

	// With clearance hits allowed, a hit on a buildable is enough, even if the hologram itself
	// does not accept it.
	const bool IsShown = hologram.IsValidHitResult( hit ) || ( allowClearanceHit && Cast<AKRBuildable>( hit.GetActor() ) );
	hologram.SetActorHiddenInGame( !IsShown );
	if( !IsShown )
	{
		hologram.OnInvalidHitResult();
		return;
	}

	hologram.PreHologramPlacement( hit );
	// The first that succeeds wins: an upgrade, then a snap, then free placement. The steps before
	// and after run in all three cases.
	if( !hologram.TryUpgrade( hit ) && !hologram.TrySnapToActor( hit ) )
	{
		hologram.SetHologramLocationAndRotation( hit );
	}
	hologram.PostHologramPlacement( hit );
}

void UKRBuildGunStateBuild::SetUpgradedActor( AActor* actor )
{
	if( actor == mUpgradedActor )
	{
		return;
	}
	// Has to happen before the pointer changes, because SetUpgradedActorHidden works on
	// mUpgradedActor. The flag tells whether this machine has hidden it, which on the server is
	// not so for the building of a remote player.
	if( mIsUpgradedActorHidden && IsValid( mUpgradedActor ) )
	{
		SetUpgradedActorHidden( false );
	}
	mUpgradedActor = actor;
	mIsUpgradedActorHidden = IsValid( actor ) && IsLocallyControlled();
	if( mIsUpgradedActorHidden )
	{
		SetUpgradedActorHidden( true );
	}
}

void UKRBuildGunStateBuild::SetUpgradedActorHidden( bool isHidden )
{
	if( !HasAuthority() )
	{
		mUpgradedActor->SetActorHiddenInGame( isHidden );
	}
	else if( isHidden )
	{
		// The hidden flag of the actor would replicate, and hide it from the guests of a host. The flags of its components do not.
		mComponentsHiddenForUpgrade.Reset();
		for( UPrimitiveComponent* const Component : TInlineComponentArray<UPrimitiveComponent*>( mUpgradedActor ) )
		{
			// Components that were hidden before are not listed, so they are not shown by mistake
			// afterwards.
			if( !Component->bHiddenInGame )
			{
				Component->SetHiddenInGame( true );
				mComponentsHiddenForUpgrade.Add( Component );
			}
		}
	}
	else
	{
		for( const TWeakObjectPtr<UPrimitiveComponent>& Component : mComponentsHiddenForUpgrade )
		{
			if( Component.IsValid() )
			{
				Component->SetHiddenInGame( false );
			}
		}
	}
	for( UKRColoredInstanceMeshProxy* const Proxy : TInlineComponentArray<UKRColoredInstanceMeshProxy*>( mUpgradedActor ) )
	{
		Proxy->SetInstanced( !isHidden );
	}
	// While the build effect plays, hiding leaves the instances alone. Showing them is not held
	// back by it.
	if( AKRBuildable* const Building = Cast<AKRBuildable>( mUpgradedActor ); Building && !( isHidden && Building->IsPlayingBuildEffect() ) )
	{
		Building->ToggleInstanceVisibility( !isHidden );
	}
}

// --- The build input ---

bool UKRBuildGunStateBuild::IsUsingController() const
{
	// A host's gamepad says nothing about the players who have joined him.
	return IsLocallyControlled() && UKRBlueprintFunctionLibrary::IsUsingController( this );
}

void UKRBuildGunStateBuild::ReleaseBuildInput()
{
	mIsBuildInputHeld = false;
	mLockHoldTime = -1.f;
}

void UKRBuildGunStateBuild::PrimaryFire_Implementation()
{
	mLockHoldTime = 0.f;
	mIsBuildInputHeld = true;
	// With mouse and keyboard the step is taken on the press. A gamepad has to wait, since the
	// press may turn into a hold that locks.
	if( !IsUsingController() )
	{
		Super::PrimaryFire_Implementation();
		InternalExecuteDuBuildStepInput( false );
	}
}

void UKRBuildGunStateBuild::PrimaryFireRelease_Implementation()
{
	// The hold is over already if it has toggled the lock or if the press has finished the
	// building. The release must not count as another step then.
	if( !mIsBuildInputHeld )
	{
		return;
	}

	if( !IsUsingController() )
	{
		if( mIsUsingPressAndReleaseAsBuildSteps )
		{
			InternalExecuteDuBuildStepInput( true );
		}
	}
	else if( mLockHoldTime < CVarHoldTimeHologramLocking.GetValueOnGameThread() )
	{
		Super::PrimaryFire_Implementation();
		InternalExecuteDuBuildStepInput( false );
	}
	ReleaseBuildInput();
}

void UKRBuildGunStateBuild::InternalExecuteDuBuildStepInput( bool isInputFromARelease )
{
	const AKRCharacterPlayer* const Character = GetPlayerCharacter();
	AKRHologram* const Hologram = GetHologram();
	if( !Character || !Hologram || ( GetUpgradedActor() && !IKRDismantleInterface::Execute_CanDismantle( mUpgradedActor ) ) )
	{
		return;
	}

	// The result of the last tick may be out of date, for example if the inventory has changed
	// since.
	Hologram->ValidatePlacementAndCost( Character->GetInventory() );
	if( !Hologram->CanTakeNextBuildStep() )
	{
		return;
	}
	const bool IsFinalStep = Hologram->DoMultiStepPlacement( isInputFromARelease );
	OnMultiStepPlacement( IsFinalStep );
	// The next step has to follow the aim again, so a lock lasts for one step at most.
	Hologram->LockHologramPosition( false );

	if( IsFinalStep && IsLocallyControlled() )
	{
		const AKREquipment* const InHand = Character->GetEquipmentInSlot( EEquipmentSlot::ES_ARMS );
		ensureMsgf(
			InHand == GetBuildGun(), TEXT( "Make sure we are actually equipped before calling the server. Player had equiped: %s" ), *GetNameSafe( InHand ) );

		// Done first, so that the release of this press does not act on the next hologram.
		ReleaseBuildInput();
		// Has to come before BeginNextPlacement, which may destroy the hologram that has just been
		// finished.
		SendConstructRequest();
		BeginNextPlacement();
	}
}

void UKRBuildGunStateBuild::SecondaryFire_Implementation()
{
	Super::SecondaryFire_Implementation();
	// The first press takes back what was changed on the hologram, and only a press on an
	// unchanged one leaves the state. If the hologram cannot reset itself, a new one takes its
	// place.
	if( GetHologram() && mHologram->IsChanged() )
	{
		if( !mHologram->HandleReset() )
		{
			ResetHologram();
		}
		return;
	}

	// The server's hologram can be a step behind the player's, so only his own machine decides that the state ends.
	if( !IsLocallyControlled() )
	{
		return;
	}
	// Checked before GotoMenuState, because ending the state removes the hologram.
	if( Cast<AKRBlueprintHologram>( mHologram ) )
	{
		GetBuildGun()->SetMenuStateSection( EMenuStateSection::MSS_BLUEPRINT, true );
	}
	GetBuildGun()->GotoMenuState();
}

void UKRBuildGunStateBuild::Scroll_Implementation( int32 delta )
{
	Super::Scroll_Implementation( delta );
	if( GetHologram() )
	{
		mHologram->Scroll( delta );
	}
}
