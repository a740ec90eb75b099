/*
 * Runs the boom box actor through its life as carried equipment or as a free-standing object. The
 * mode decides visibility, collision, attachment and materials, while the carrier and its
 * controller decide whether playback is allowed. The server owns these decisions and sends
 * playback flags and state onwards; a client asks for a sync once its subsystems are ready. Tape,
 * song, position, volume and repeat mode can be packed into an item state and restored from it.
 */
#include "Equipment/KRBoomBoxPlayer.h"

#include "AkComponent.h"
#include "Animation/AnimInstance.h"
#include "Camera/PlayerCameraManager.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseKey.h"
#include "Components/BoxComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "Equipment/KRBoomBoxRemoteCallObject.h"
#include "Equipment/KRBoomboxListenerInterface.h"
#include "Equipment/KREquipmentBoomBox.h"
#include "Factory/KRFactorySettings.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Inventory/KRItemPickup.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "Net/UnrealNetwork.h"
#include "Resources/KRItemDescriptor.h"
#include "TimerManager.h"
#include "WheeledVehicles/KRDriveablePawn.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBoomBoxPlayer )

AKRBoomBoxPlayer::AKRBoomBoxPlayer()
{
	bReplicates = true;
	PrimaryActorTick.bCanEverTick = true;
	// Ticking is possible but stays off until something enables it.
	PrimaryActorTick.bStartWithTickEnabled = false;

	mSceneRoot = CreateDefaultSubobject<USceneComponent>( TEXT( "SceneRoot" ) );
	RootComponent = mSceneRoot;
	mAkComponent = CreateDefaultSubobject<UAkComponent>( TEXT( "AkComponent" ) );
	mAkComponent->SetupAttachment( mSceneRoot );
	mMesh = CreateDefaultSubobject<USkeletalMeshComponent>( TEXT( "Mesh" ) );
	mMesh->SetupAttachment( mSceneRoot );
	mBoxCollision = CreateDefaultSubobject<UBoxComponent>( TEXT( "BoxCollision" ) );
	mBoxCollision->SetupAttachment( mMesh );
}

void AKRBoomBoxPlayer::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBoomBoxPlayer, mMode );
	DOREPLIFETIME( AKRBoomBoxPlayer, mRepeatMode );
	DOREPLIFETIME( AKRBoomBoxPlayer, mOwningCharacter );
}

// An actor spawned locally on a client has authority there as well, so the net mode has to be
// checked too.
bool AKRBoomBoxPlayer::IsOnServer() const { return HasAuthority() && GetNetMode() != NM_Client; }

void AKRBoomBoxPlayer::BeginPlay()
{
	Super::BeginPlay();
	// This must come before OnModeChanged at the end, which may put first-person materials on the
	// meshes that are being recorded.
	RecordOriginalMaterials();
	if( IsOnServer() )
	{
		mPawnControllerChangedHandle = GetGameInstance()->GetOnPawnControllerChanged().AddUObject( this, &AKRBoomBoxPlayer::OnPawnPossessed );
		SetInstigator( mOwningCharacter );
		UpdatePlaybackAllowedByPossessedStatus();
		ApplyStateLocally( mState );
		LoadTapeTexture( mState.mCurrentTape );
	}
	else if( !HasAuthority() )
	{
		OnceClientSubsystemsAreReady();
	}
	OnPlaybackStateChanged( mState.mPlaybackState );
	OnModeChanged();
}

void AKRBoomBoxPlayer::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	GetWorldTimerManager().ClearTimer( mSongTimer );
	// The game instance outlives this actor, so the binding is removed here. The handle is valid
	// only where BeginPlay ran as server.
	if( mPawnControllerChangedHandle.IsValid() )
	{
		GetGameInstance()->GetOnPawnControllerChanged().Remove( mPawnControllerChangedHandle );
	}
	Super::EndPlay( endPlayReason );
}

void AKRBoomBoxPlayer::OnceClientSubsystemsAreReady()
{
	UKRWhenReady::Call(
		this, [ this ]( UKRWhenReady::FAllSubsystems, UKRBoomBoxRemoteCallObject& remoteCalls ) { remoteCalls.SyncPlayerStateReqest( this ); } );
}

// ---------------------------------------------------------------------------------------------------------------------
// The mode

void AKRBoomBoxPlayer::SetMode( EBoomBoxMode mode )
{
	if( mMode == mode )
	{
		return;
	}
	mMode = mode;
	if( mode == EBoomBoxMode::Static )
	{
		mOwningCharacter = nullptr;
		SetInstigator( nullptr );
		SetOwner( nullptr );
		// A box without a carrier gets no more updates of these two flags, since
		// UpdatePlaybackAllowedByPossessedStatus returns early. If they were not forced to true, a
		// box put down while blocked would stay blocked.
		for( const EBoomBoxPlaybackStateBitfield Flag :
			{ EBoomBoxPlaybackStateBitfield::PlaybackAllowedByEquipmentStatus, EBoomBoxPlaybackStateBitfield::PlaybackAllowedByPawnPossessedStatus } )
		{
			if( IsOnServer() )
			{
				SendPlaybackStateFlag( Flag, true );
			}
			else
			{
				SetPlaybackStateFlag( Flag, true );
			}
		}
	}
	OnModeChanged();
}

void AKRBoomBoxPlayer::OnModeChanged_Implementation()
{
	// Only the main sound component is spared, so a mode change cuts off the other sounds on this
	// actor but not what that component plays.
	for( UAkComponent* const Sound : TInlineComponentArray<UAkComponent*>( this ) )
	{
		if( Sound != mAkComponent )
		{
			Sound->Stop();
		}
	}

	const bool IsVisible = mMode == EBoomBoxMode::EquippedVisible || mMode == EBoomBoxMode::Static;
	mMesh->SetVisibility( IsVisible, true );
	mBoxCollision->SetCollisionEnabled( mMode == EBoomBoxMode::Static ? ECollisionEnabled::QueryAndPhysics : ECollisionEnabled::NoCollision );
	if( mMode == EBoomBoxMode::EquippedVisible )
	{
		mMesh->SetRelativeTransform( mBaseTransformEquipped );
		UpdateMaterialsFromCameraMode();
		if( IsValid( mOwningCharacter ) )
		{
			// The carrier may be gone by the next tick, which is why UpdateOutlineOcclusion checks
			// it again.
			GetWorldTimerManager().SetTimerForNextTick( this, &AKRBoomBoxPlayer::UpdateOutlineOcclusion );
		}
	}
	else
	{
		UKRBlueprintFunctionLibrary::OccludeOutlineByActor( this, false );
	}
	if( mMode == EBoomBoxMode::Static )
	{
		// KeepWorldTransform leaves the box where it was. The mesh offset for carrying is then
		// replaced by the one for a free actor.
		DetachFromActor( FDetachmentTransformRules::KeepWorldTransform );
		mMesh->SetRelativeTransform( mBaseTransformFreeActor );
		mMesh->SetHiddenInGame( false ); // The equipment may have hidden it.
	}
	if( !IsVisible )
	{
		StopCameraShakesOfLocalHolder();
		StopMontages();
	}
	// Listeners are called last and so see the box with its new mode already applied.
	NotifyListeners( [ this ]( UObject* listener ) { IKRBoomboxListenerInterface::Execute_BoomBoxModeChanged( listener, mMode ); } );
}

void AKRBoomBoxPlayer::UpdateOutlineOcclusion()
{
	if( IsValid( mOwningCharacter ) )
	{
		UKRBlueprintFunctionLibrary::OccludeOutlineByActor( this, mOwningCharacter->IsLocallyControlled() );
	}
}

void AKRBoomBoxPlayer::StopMontages() const
{
	if( UAnimInstance* const Animation = mMesh->GetAnimInstance() )
	{
		Animation->StopAllMontages( 0.f );
	}
}

// The instigator serves as holder here. Its controller exists only on the server and on the owning
// machine, and the local check narrows that to the player who sees the shakes.
void AKRBoomBoxPlayer::StopCameraShakesOfLocalHolder() const
{
	const APawn* const Holder = GetInstigator();
	const APlayerController* const Controller = IsValid( Holder ) ? Cast<APlayerController>( Holder->GetController() ) : nullptr;
	if( Controller && Controller->IsLocalController() && Controller->PlayerCameraManager )
	{
		Controller->PlayerCameraManager->StopAllCameraShakes( true );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The carrier

void AKRBoomBoxPlayer::SetOwningCharacter( AKRCharacterPlayer* character )
{
	if( IsOnServer() )
	{
		mOwningCharacter = character;
		SetInstigator( character );
		SetOwner( character );
		UpdatePlaybackAllowedByPossessedStatus();
	}
}

void AKRBoomBoxPlayer::OnPawnPossessed( APawn* pawn, AController* controller )
{
	const AKRCharacterPlayer* const Carrier = Cast<AKRCharacterPlayer>( GetInstigator() );
	if( IsInEquipmentMode() && pawn && Carrier && ( pawn == Carrier || pawn == Carrier->GetDrivenVehicle() ) )
	{
		// Getting into a vehicle changes the controller of both the character and the vehicle.
		// Checking one tick later judges the outcome instead of a moment in between.
		GetWorldTimerManager().SetTimerForNextTick( this, &AKRBoomBoxPlayer::UpdatePlaybackAllowedByPossessedStatus );
	}
}

void AKRBoomBoxPlayer::UpdatePlaybackAllowedByPossessedStatus()
{
	if( !IsOnServer() || !IsValid( mOwningCharacter ) )
	{
		return;
	}
	if( mMode == EBoomBoxMode::Static )
	{
		mOwningCharacter = nullptr;
	}
	// IsInEquipmentMode has to be false for Static, because the carrier was just cleared and is
	// dereferenced below.
	if( !IsInEquipmentMode() )
	{
		return;
	}
	const AKRDriveablePawn* const Vehicle = mOwningCharacter->GetDrivenVehicle();
	const bool IsControlled = mOwningCharacter->GetController() != nullptr;
	// A carrier at the wheel has no controller of its own, but the vehicle has one: the music may
	// go on while the box switches to EquippedHidden. If neither is controlled, playback is barred
	// as well.
	SetPlaybackAllowedByPossessedStatus( IsControlled || ( IsValid( Vehicle ) && Vehicle->GetController() ) );
	if( !IsControlled && mMode != EBoomBoxMode::EquippedHidden )
	{
		mMode = EBoomBoxMode::EquippedHidden;
		OnModeChanged();
	}
}

void AKRBoomBoxPlayer::SetPlaybackAllowedByEquipStatus( bool allowed )
{
	if( HasAuthority() )
	{
		SendPlaybackStateFlag( EBoomBoxPlaybackStateBitfield::PlaybackAllowedByEquipmentStatus, allowed );
	}
	else
	{
		LogIgnoredInteraction( TEXT( "SetPlaybackAllowedByEquipStatus" ) );
	}
}

void AKRBoomBoxPlayer::SetPlaybackAllowedByPossessedStatus( bool allowed )
{
	if( HasAuthority() )
	{
		SendPlaybackStateFlag( EBoomBoxPlaybackStateBitfield::PlaybackAllowedByPawnPossessedStatus, allowed );
	}
	else
	{
		LogIgnoredInteraction( TEXT( "SetPlaybackAllowedByPossessedStatus" ) );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Picking up

bool AKRBoomBoxPlayer::CanBePickedUp( AKRCharacterPlayer* byPlayer ) const
{
	return IsValid( byPlayer ) && byPlayer->GetEquipmentSlot( EEquipmentSlot::ES_ARMS )->FindEmptyIndex() != INDEX_NONE;
}

// The order sets the preference: equip if the arms are free, otherwise store in the inventory,
// otherwise report no room. Full arms with one empty inventory slot give EPickUpBoomBox.
EBoomBoxPickupButtonState AKRBoomBoxPlayer::GetPickupButtonState( AKRCharacterPlayer* player ) const
{
	if( IsInEquipmentMode() )
	{
		return EBoomBoxPickupButtonState::EHideButton;
	}
	if( CanBePickedUp( player ) )
	{
		return EBoomBoxPickupButtonState::EEquipBoomBox;
	}
	const bool HasRoom = IsValid( player ) && player->GetInventory()->FindEmptyIndex() != INDEX_NONE;
	return HasRoom ? EBoomBoxPickupButtonState::EPickUpBoomBox : EBoomBoxPickupButtonState::ENoRoomForBoomBox;
}

void AKRBoomBoxPlayer::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	// Every state other than ENoRoomForBoomBox counts as usable, including EHideButton.
	const bool HasRoom = GetPickupButtonState( byCharacter ) != EBoomBoxPickupButtonState::ENoRoomForBoomBox;
	out_useState.SetUseState( HasRoom ? UKRUseState_Valid::StaticClass() : UKRUseState_FullInventory::StaticClass() );
}

FText AKRBoomBoxPlayer::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	const FText ItemName = UKRItemDescriptor::GetItemName( UKRFactorySettings::Get()->mBoomBoxEquipmentDesc );
	if( state.State == UKRUseState_FullInventory::StaticClass() )
	{
		return FText::Format( FText::FromStringTable( TEXT( "Messages_UI" ), TEXT( "Warnings/NoSpaceForItems/Pattern" ) ), ItemName, 1 );
	}
	const FText Pattern = FText::FromStringTable( TEXT( "General_UI" ), TEXT( "Shared/Item/LookAtDescription/PickUp/Pattern" ) );
	return FText::Format( Pattern, KRUseKey::GetName( byCharacter ), ItemName, 1 );
}

// ---------------------------------------------------------------------------------------------------------------------
// The item state

FKRDynamicStruct AKRBoomBoxPlayer::SaveToItemState() const
{
	FKRBoomBoxItemState ItemState;
	ItemState.CurrentTape = mState.mCurrentTape;
	ItemState.CurrentSongIndex = mState.mCurrentSongIx;
	// The offset is computed at the moment of saving, so a restored song resumes where it was and
	// not where it last started.
	ItemState.SongOffsetMS = ComputeSongOffsetMS();
	ItemState.Volume = mState.mVolume;
	ItemState.RepeatMode = mRepeatMode;
	return ItemState;
}

void AKRBoomBoxPlayer::LoadFromItemState( const FKRDynamicStruct& itemState )
{
	const FKRBoomBoxItemState* const Saved = itemState.GetValueAs<FKRBoomBoxItemState>();
	// An item state of another type yields null and leaves the player unchanged.
	if( !Saved )
	{
		return;
	}
	// Applying the state writes the item anew, and itemState may be a reference into it.
	const FKRBoomBoxItemState ItemState = *Saved;
	FBoomBoxPlayerState State = mState;
	State.mCurrentTape = ItemState.CurrentTape;
	State.mCurrentSongIx = ItemState.CurrentSongIndex;
	State.mSongOffsetMS = ItemState.SongOffsetMS;
	// Clamp alone would not reliably catch NaN, so a volume that is not finite keeps the current
	// one. A saved 1.7 becomes 1.
	State.mVolume = FMath::IsFinite( ItemState.Volume ) ? FMath::Clamp( ItemState.Volume, 0.f, 1.f ) : mState.mVolume;
	// Values beyond RepeatSong are rejected, which relies on it being the last repeat mode; a new
	// mode added after it would need this check changed.
	mRepeatMode = ItemState.RepeatMode <= EBoomBoxRepeatMode::RepeatSong ? ItemState.RepeatMode : mRepeatMode;
	Multicast_ApplyState( State );
}

void AKRBoomBoxPlayer::FlushItemState()
{
	// Only a box with a valid equipment actor has an item to write to; otherwise the call does
	// nothing.
	if( HasAuthority() && IsValid( mEquipmentActor ) )
	{
		mEquipmentActor->FlushItemState();
	}
}
