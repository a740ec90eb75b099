/*
 * Stands in for the one foliage instance its owner is looking at, so that instance can be
 * outlined, described and picked. SetPickupData moves the actor onto the instance, and input or
 * auto pickup then makes Tick call PickUpWhenDue, which limits the rate. DoPickup turns the
 * instance index into a stable id and sends it to the server, which makes its own tests before it
 * removes the foliage and gives the items. A separate small state machine handles the gesture that
 * switches auto pickup on and off.
 */
#include "World/KRFoliagePickup.h"

#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseKey.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Engine/World.h"
#include "FoliageType.h"
#include "Input/KREnhancedInputComponent.h"
#include "InputActionValue.h"
#include "Inventory/KRItemPickup.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRFiniteNumbers.h"
#include "KRGameInstance.h"
#include "KRGameplayTags.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"
#include "Rendering/KROutlineComponent.h"
#include "TimerManager.h"
#include "UI/KRHUD.h"
#include "World/KRFoliageLibrary.h"
#include "World/KRFoliageRemovalSubsystem.h"
#include "World/KRFoliageResourceUserData.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFoliagePickup )

AKRFoliagePickup::AKRFoliagePickup()
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bStartWithTickEnabled = true;
	bReplicates = true;
	// Each proxy serves one player, so the other clients need not receive it.
	bOnlyRelevantToOwner = true;
	bNetUseOwnerRelevancy = true;
	SetHidden( true );
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
}

void AKRFoliagePickup::BeginPlay()
{
	Super::BeginPlay();
	// A dedicated server has no local player whose input could be bound.
	if( GetNetMode() == NM_DedicatedServer )
	{
		return;
	}
	APlayerController* const Controller = UKRBlueprintFunctionLibrary::GetLocalPlayerController( this );
	if( !Controller )
	{
		UE_LOG( LogGame, Warning, TEXT( "AKRFoliagePickup::BeginPlay: Could not find a local player controller" ) );
		return;
	}
	EnableInput( Controller );
	if( UKREnhancedInputComponent* const Input = Cast<UKREnhancedInputComponent>( InputComponent ) )
	{
		const FKRGameplayTags::FInputTags& Tags = FKRGameplayTags::Input;
		Input->BindActionByTag( Tags.PlayerActions_Use, ETriggerEvent::Triggered, this, &AKRFoliagePickup::Input_Use );
		// Completed arrives with a zero value, which Input_Use takes as the release of the key.
		Input->BindActionByTag( Tags.PlayerActions_Use, ETriggerEvent::Completed, this, &AKRFoliagePickup::Input_Use );
		const FGameplayTag Toggle = Tags.PlayerActions_ToggleAutoPickup;
		Input->BindActionByTag( Toggle, ETriggerEvent::Started, this, &AKRFoliagePickup::Input_ToggleAutoPickup_Started );
		Input->BindActionByTag( Toggle, ETriggerEvent::Triggered, this, &AKRFoliagePickup::Input_ToggleAutoPickup_Triggered );
		Input->BindActionByTag( Toggle, ETriggerEvent::Canceled, this, &AKRFoliagePickup::Input_ToggleAutoPickup_Canceled );
	}
}

AKRCharacterPlayer* AKRFoliagePickup::GetOwnerCharacter() const { return Cast<AKRCharacterPlayer>( GetOwner() ); }

bool AKRFoliagePickup::CanPickUpFoliageCurrently() const
{
	const AKRCharacterPlayer* const Character = GetOwnerCharacter();
	// Being in view is not enough: the character must have chosen this actor as its best target,
	// and the cached state must be valid. A full inventory therefore stops held and automatic
	// pickup too.
	return Character && Character->GetBestUsableActor() == this && Character->GetCachedUseState().State == UKRUseState_Valid::StaticClass();
}

bool AKRFoliagePickup::HasPlayerSpaceFor( const AKRCharacterPlayer* player, const UHierarchicalInstancedStaticMeshComponent* component, uint32 seed )
{
	return UKRFoliageLibrary::HasPlayerInventorySpaceFor( player, component, seed );
}

bool AKRFoliagePickup::AddToPlayerInventory( AKRCharacterPlayer* player, const UHierarchicalInstancedStaticMeshComponent* component, uint32 seed )
{
	return UKRFoliageLibrary::TryAddToPlayerInventory( player, component, seed );
}

// ---------------------------------------------------------------------------------------------------------------------
// Being looked at

void AKRFoliagePickup::SetPickupData( UHierarchicalInstancedStaticMeshComponent* component, int32 instanceIndex, AKRCharacterPlayer* byCharacter )
{
	check( component );
	FTransform Transform;
	// Unlike check, verify still runs its expression when checks are compiled out, and the
	// transform is needed in every build. An index without an instance breaks the precondition.
	verify( component->GetInstanceTransform( instanceIndex, Transform, true ) );
	mFoliageComponent = component;
	mInstanceIndex = instanceIndex;
	mPickupMesh = component->GetStaticMesh();
	SetActorTransform( Transform );
	if( byCharacter )
	{
		OutlineInstance( *byCharacter, EOutlineColor::OC_USABLE );
	}
}

void AKRFoliagePickup::OutlineInstance( const AKRCharacterPlayer& character, EOutlineColor color )
{
	UKROutlineComponent* const Outline = character.GetOutline();
	if( !Outline || !mPickupMesh )
	{
		return;
	}
	Outline->ShowOutline( this, color, false, true );
	// This actor has no mesh of its own, so a proxy carries a copy of the foliage mesh at the
	// actor's transform. It is found again under its name, so repeated calls do not pile up
	// proxies.
	if( UStaticMeshComponent* const Proxy = Outline->FindOrAddOutlineProxy( this, TEXT( "FoliagePickup" ) ) )
	{
		Proxy->SetStaticMesh( mPickupMesh );
		Proxy->SetWorldTransform( GetActorTransform() );
	}
}

void AKRFoliagePickup::StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	UKRGameInstance* const GameInstance = GetWorld()->GetGameInstance<UKRGameInstance>();
	// Only a gamepad starts this one-shot delay for the switch-on gesture, and only while auto
	// pickup is off. Looking away clears it.
	if( GameInstance && GameInstance->GetActiveInputDeviceType() == EInputDeviceType::Gamepad && !mIsAutoPickupEnabled )
	{
		GetWorldTimerManager().SetTimer(
			mAutoPickupToggleDelayTimer, this, &AKRFoliagePickup::OnAutoPickUpToggleDelayCompleted, mAutoPickUpToggleDelay, false );
	}
}

void AKRFoliagePickup::StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	GetWorldTimerManager().ClearTimer( mAutoPickupToggleDelayTimer );
	// Only the switch-on states end here. Switching off begins when there is nothing usable in
	// view, so looking away must not cancel it.
	if( mAutoPickupToggleUIState == EAutoPickupToggleUIState::TogglingOnPossible || mAutoPickupToggleUIState == EAutoPickupToggleUIState::TogglingOn )
	{
		SetAutoPickupToggleUIState( EAutoPickupToggleUIState::Idle );
	}
	if( UKROutlineComponent* const Outline = byCharacter ? byCharacter->GetOutline() : nullptr )
	{
		Outline->HideOutline( this );
	}
}

void AKRFoliagePickup::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	const UHierarchicalInstancedStaticMeshComponent* const Component = mFoliageComponent.Get();
	const AKRFoliageRemovalSubsystem* const Subsystem = AKRFoliageRemovalSubsystem::Get( GetWorld() );
	// Space is assumed unless it can be disproved: a missing component, missing resource data or
	// an invalid id leaves the state valid. The instance hash is the same seed the server later
	// uses, so both judge the same drops.
	bool HasSpace = true;
	if( Component && Subsystem && UKRFoliageResourceUserData::Find( Component->GetStaticMesh() ) )
	{
		const FFoliageInstanceStableId Id = Subsystem->GetStableInstanceId( Component, mInstanceIndex );
		HasSpace = !Id.IsValid() || UKRFoliageLibrary::HasPlayerInventorySpaceFor( byCharacter, Component, Id.InstanceHash );
	}
	out_useState.SetUseState( HasSpace ? UKRUseState_Valid::StaticClass() : UKRUseState_FullInventory::StaticClass() );

	const AKRPlayerController* const Controller = byCharacter ? byCharacter->GetKRPlayerController() : nullptr;
	// Outlines matter only on the machine of the player who is looking.
	if( Controller && Controller->IsLocalController() )
	{
		const AKRHUD* const HUD = AKRHUD::GetOfLocalPawn( *byCharacter );
		if( !HUD || !HUD->GetTavriMode() )
		{
			OutlineInstance( *byCharacter, HasSpace ? EOutlineColor::OC_USABLE : EOutlineColor::OC_RED );
		}
	}
}

FText AKRFoliagePickup::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	const UHierarchicalInstancedStaticMeshComponent* const Component = mFoliageComponent.Get();
	if( !Component )
	{
		return FText::GetEmpty();
	}
	const FText Items = UKRFoliageResourceUserData::GetLookAtText( UKRFoliageResourceUserData::Find( Component->GetStaticMesh() ) );
	if( state.State == UKRUseState_Valid::StaticClass() )
	{
		return FText::Format( LOCTABLE( "General_UI", "World/Foliage/LookAtDescription/PickUp/Pattern" ), KRUseKey::GetName( byCharacter ), Items );
	}
	if( state.State == UKRUseState_FullInventory::StaticClass() )
	{
		return FText::Format( LOCTABLE( "General_UI", "World/Foliage/NoSpaceForFoliage/Pattern" ), Items );
	}
	return FText::GetEmpty();
}

// ---------------------------------------------------------------------------------------------------------------------
// The owner's input

void AKRFoliagePickup::Input_Use( const FInputActionValue& actionValue )
{
	if( !actionValue.IsNonZero() )
	{
		// This counts in every state, or the key would stay held after a press that began before the gesture was offered.
		mIsUseHeld = false;
		mNextPickupTime = GetWorld()->GetTimeSeconds(); // The next press picks at once.
		return;
	}
	const AKRCharacterPlayer* const Character = GetOwnerCharacter();
	// The host of a game has the proxies of all players, and each of them hears his keys.
	const bool MayUse = Character && Character->IsLocallyControlled() && Character->CanInteractWithEnvironment()
		&& mAutoPickupToggleUIState == EAutoPickupToggleUIState::Idle;
	// This only notes that the key is held; Tick does the picking. The flag stays set when the
	// target changes, so a held key goes on to the next plant.
	if( MayUse && CanPickUpFoliageCurrently() )
	{
		mIsUseHeld = true;
	}
}

void AKRFoliagePickup::ToggleAutoPickUp()
{
	mIsAutoPickupEnabled = !mIsAutoPickupEnabled;
	mOnAutoPickupToggled.Broadcast( mIsAutoPickupEnabled );
}

void AKRFoliagePickup::SetAutoPickupToggleUIState( EAutoPickupToggleUIState newState )
{
	// Stored before the broadcast, so a listener that reads the state back sees the new one.
	mAutoPickupToggleUIState = newState;
	mOnAutoPickupToggleUIStateChanged.Broadcast( newState );
}

void AKRFoliagePickup::Input_ToggleAutoPickup_Started( const FInputActionValue& actionValue )
{
	const AKRCharacterPlayer* const Character = GetOwnerCharacter();
	// Switching on needs a prior offer; switching off needs auto pickup to be on and nothing
	// usable in view. From there, Triggered completes the change and returns to Idle, while
	// Canceled goes back to the matching possible state.
	if( mAutoPickupToggleUIState == EAutoPickupToggleUIState::TogglingOnPossible )
	{
		SetAutoPickupToggleUIState( EAutoPickupToggleUIState::TogglingOn );
	}
	else if( mIsAutoPickupEnabled && Character && !Character->GetBestUsableActor() )
	{
		SetAutoPickupToggleUIState( EAutoPickupToggleUIState::TogglingOff );
	}
}

void AKRFoliagePickup::Input_ToggleAutoPickup_Triggered( const FInputActionValue& actionValue )
{
	if( mAutoPickupToggleUIState == EAutoPickupToggleUIState::TogglingOn || mAutoPickupToggleUIState == EAutoPickupToggleUIState::TogglingOff )
	{
		ToggleAutoPickUp();
		// Back to Idle at once, so further Triggered events of the same press do not toggle again.
		SetAutoPickupToggleUIState( EAutoPickupToggleUIState::Idle );
	}
}

void AKRFoliagePickup::Input_ToggleAutoPickup_Canceled( const FInputActionValue& actionValue )
{
	if( mAutoPickupToggleUIState == EAutoPickupToggleUIState::TogglingOn )
	{
		// A press released too early to switch auto pickup on still counts as a single pickup, and
		// the gesture is then offered again.
		PickUpWhenDue();
		SetAutoPickupToggleUIState( EAutoPickupToggleUIState::TogglingOnPossible );
	}
	else if( mAutoPickupToggleUIState == EAutoPickupToggleUIState::TogglingOff )
	{
		SetAutoPickupToggleUIState( EAutoPickupToggleUIState::TogglingOffPossible );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Picking up

void AKRFoliagePickup::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	// A held key and auto pickup share one path, so having both does not double the rate.
	if( mIsUseHeld || mIsAutoPickupEnabled )
	{
		PickUpWhenDue();
	}
}

void AKRFoliagePickup::PickUpWhenDue()
{
	const float Now = GetWorld()->GetTimeSeconds();
	// With an interval of 0.3, a pick at 10.0 blocks the next until 10.3. Releasing the key sets
	// the time back to now, so quick taps are not held up by the interval.
	if( CanPickUpFoliageCurrently() && Now >= mNextPickupTime )
	{
		DoPickup();
		mNextPickupTime = Now + mPickupRepeatInterval;
	}
}

void AKRFoliagePickup::DoPickup()
{
	AKRCharacterPlayer* const Character = GetOwnerCharacter();
	// PickUpWhenDue has already made sure of an owner through CanPickUpFoliageCurrently.
	check( Character );
	Character->OnPickUpItem();
	UHierarchicalInstancedStaticMeshComponent* const Component = mFoliageComponent.Get();
	AKRFoliageRemovalSubsystem* const Subsystem = AKRFoliageRemovalSubsystem::Get( GetWorld() );
	if( !Character->IsLocallyControlled() || !Component || !Subsystem )
	{
		return;
	}

	FTransform Transform;
	const bool Exists = Component->GetInstanceTransform( mInstanceIndex, Transform, true );
	// The index is only good on this machine, so the id is made from the instance's place. This
	// must happen before the removal below, after which the index may belong to another instance.
	const FFoliageInstanceStableId Id = Subsystem->GetStableInstanceId( Component, Transform );
	if( !Exists || !Id.IsValid() )
	{
		UE_LOG( LogGame, Warning, TEXT( "Manage to get in a bad instance %i when trying to pickup foliage" ), mInstanceIndex );
		return;
	}
	Server_PickUpFoliage( Character, Id, Transform.GetLocation() );
	// A client removes its instance at once instead of waiting for the server. With authority, the
	// call above has already run here and removed it, and a second removal by index could hit a
	// different instance.
	if( !HasAuthority() )
	{
		Subsystem->RemoveFoliageInstance( Component, mInstanceIndex );
	}
}

void AKRFoliagePickup::Server_PickUpFoliage_Implementation(
	AKRCharacterPlayer* byCharacter, FFoliageInstanceStableId StableId, const FVector& instanceLocation )
{
	// The values come from a client, so the character must be the owner of this proxy and the
	// location must be finite. The location is used only for the effect; the id decides what is
	// removed.
	if( !IsValid( byCharacter ) || byCharacter != GetOwnerCharacter() || !AreNumbersFinite( instanceLocation ) )
	{
		return;
	}
	if( !StableId.IsValid() )
	{
		UE_LOG( LogGame, Error, TEXT( "Server_PickUpFoliage: invalid instance id" ) );
		return;
	}
	AKRFoliageRemovalSubsystem* const Subsystem = AKRFoliageRemovalSubsystem::Get( GetWorld() );
	if( !Subsystem )
	{
		return;
	}
	const UHierarchicalInstancedStaticMeshComponent* const Component = Subsystem->GetHISM( StableId );
	if( !Component )
	{
		UE_LOG( LogGame, Error, TEXT( "Server_PickUpFoliage: no component" ) );
		return;
	}
	if( !AKRFoliageRemovalSubsystem::HasIdentifier( Component, UKRFoliageIdentifier_Pickupable::StaticClass() ) )
	{
		UE_LOG( LogGame, Error, TEXT( "Server_PickUpFoliage: %s cannot be picked by hand" ), *GetNameSafe( StableId.FoliageType ) );
		return;
	}
	// Tested before the removal, or a full inventory would destroy the plant and give nothing.
	if( !HasPlayerSpaceFor( byCharacter, Component, StableId.InstanceHash ) )
	{
		UE_LOG( LogGame, Error, TEXT( "Server_PickUpFoliage: No room in inventory." ) );
		return;
	}
	// Removal comes before the reward, so an instance that cannot be removed, for example because
	// it is already gone, yields no items.
	if( !Subsystem->RemoveFoliageInstance( byCharacter->GetKRPlayerController(), StableId ) )
	{
		UE_LOG( LogGame, Error, TEXT( "Server_PickUpFoliage: RemoveFoliageInstanceByData failed" ) );
		return;
	}
	// Uses the same seed as the space test, so the stacks added are the ones that were tested.
	AddToPlayerInventory( byCharacter, Component, StableId.InstanceHash );
	BroadcastPickup( Component->GetStaticMesh(), instanceLocation );
}

void AKRFoliagePickup::BroadcastPickup_Implementation( UStaticMesh* fromStaticMesh, FVector atLocation )
{
	// Only the mesh is sent; the resource data is looked up from it on arrival.
	PlayPickupEffect( UKRFoliageResourceUserData::Find( fromStaticMesh ), atLocation );
}
