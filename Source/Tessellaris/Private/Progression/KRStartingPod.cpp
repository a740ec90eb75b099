/*
 * Seats the owning player character in the pod, plays a level sequence and lets him out again.
 * Each machine keeps its own state, which moves only forward from None through playing, exited and
 * looking around to Finished, and the Request methods advance it before calling the Local_ event
 * that does the work. The server starts in BeginPlay, a client when it receives the owner.
 * StopIntroSequence runs whatever steps are left, so ending, skipping and destruction all undo the
 * seating in the same order. The owner is the link to the player and is cleared last.
 */
#include "Progression/KRStartingPod.h"

#include "Camera/PlayerCameraManager.h"
#include "Character/KRCameraModifierLimitFOV.h"
#include "Character/KRCameraModifierLimitLook.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "CommonUserSubsystem.h"
#include "Components/CapsuleComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/CollisionProfile.h"
#include "Engine/GameInstance.h"
#include "Engine/SkeletalMesh.h"
#include "Engine/Texture2D.h"
#include "KRActorIndex.h"
#include "KRBlueprintFunctionLibrary.h"
#include "LevelSequence.h"
#include "LevelSequenceActor.h"
#include "LocalUserInfo.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Rendering/KRProximitySubsystem.h"
#include "SessionInformation.h"
#include "UI/KRHUD.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRStartingPod )

namespace
{
	template<class T> T* FindOrAddCameraModifier( APlayerCameraManager& camera, TSubclassOf<T> modifierClass )
	{
		// A modifier of the class that is already on the camera is used again, so taking the
		// player over a second time does not stack a second one.
		UCameraModifier* const Existing = camera.FindCameraModifierByClass( modifierClass.Get() );
		return Cast<T>( Existing ? Existing : camera.AddNewCameraModifier( modifierClass.Get() ) );
	}

	/** Sets the flag in the state of the character's player, also if he has left. Returns whether it was set. */
	bool SetHasReceivedInitialItems( const AKRCharacterPlayer& character, bool hasReceived )
	{
		bool HadReceived = false;
		for( AKRPlayerState* const State : UKRActorIndex::Find<AKRPlayerState>( character.GetWorld() ) )
		{
			// The second test finds the state of a player who has left: his character no longer
			// points to the state, but the state still points to the character.
			if( State == character.GetPlayerState() || State->GetOwnedPawn() == &character )
			{
				// Read before it is overwritten, so the result tells the old value.
				HadReceived |= State->HasReceivedInitialItems();
				State->SetHasReceivedInitialItems( hasReceived );
			}
		}
		return HadReceived;
	}

	void SetViewRotationOf( AKRCharacterPlayer& character, const FRotator& rotation )
	{
		if( AController* const Controller = character.GetController() )
		{
			Controller->SetControlRotation( rotation );
		}
	}
}

AKRStartingPod::AKRStartingPod()
{
	bReplicates = true;
	// The place of the pod travels in mDropPodSpawnLocation instead, and a client puts the pod
	// there when it sets the sequence up.
	SetReplicateMovement( false );
	PrimaryActorTick.bCanEverTick = true;
	// Ticking is switched on by RequestSetupIntroSequence and off again by RequestDropPodExit, so
	// a pod without a sequence costs no ticks.
	PrimaryActorTick.bStartWithTickEnabled = false;

	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "DefaultSceneRoot" ) );
	mDropPodMeshComponent = CreateDefaultSubobject<USkeletalMeshComponent>( TEXT( "DropPod Mesh" ) );
	mDropPodMeshComponent->SetupAttachment( RootComponent );
	mDropPodMeshComponent->SetCollisionProfileName( UCollisionProfile::BlockAll_ProfileName );

	mLimitLookModifierClass = UKRCameraModifierLimitLook::StaticClass();
	mLimitFOVModifierClass = UKRCameraModifierLimitFOV::StaticClass();
}

void AKRStartingPod::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRStartingPod, mDropPodSpawnLocation );
}

void AKRStartingPod::BeginPlay()
{
	Super::BeginPlay();
	mDropPodSpawnLocation = GetActorLocation();
	mDropPodMeshComponent->SetSkeletalMesh( mDropModSkeletalMesh.LoadSynchronous() );

	// A pod without an owner has nobody to seat and is only shown as a representation. A client
	// always takes the other branch here and starts its sequence from OnRep_Owner.
	if( HasAuthority() && GetOwner() )
	{
		RequestSetupIntroSequence();
	}
	else
	{
		AddAsRepresentation();
	}
}

void AKRStartingPod::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	RemoveAsRepresentation();
	Super::EndPlay( endPlayReason );
}

void AKRStartingPod::Destroyed()
{
	// A client may lose the pod before it hears that the sequence has ended, because its line is bad or its player has gone too far away. It may not even have
	// begun to play by then.
	StopIntroSequence( true );
	Super::Destroyed();
}

void AKRStartingPod::OnRep_Owner()
{
	Super::OnRep_Owner();
	// The first owner to arrive starts the sequence on a client. Once the state has left None, a
	// later owner does not start it again.
	if( mLocalIntroSequenceState == EIntroSequencePlayState::None && GetOwner() )
	{
		mPreviousOwner = GetOwner();
		RequestSetupIntroSequence();
	}
	else if( IsIntroSequencePlaying() && !GetOwner() )
	{
		// The server clears the owner when its own sequence ends. The old one is put back on this
		// machine for a moment, because the steps run by StopIntroSequence find the player through
		// the owner. StopIntroSequence clears it again.
		SetOwner( IsValid( mPreviousOwner ) ? mPreviousOwner.Get() : nullptr );
		StopIntroSequence( true );
		mPreviousOwner = nullptr;
	}
}

AKRCharacterPlayer* AKRStartingPod::GetOwnerPlayer() const { return IsValid( GetOwner() ) ? Cast<AKRCharacterPlayer>( GetOwner() ) : nullptr; }

AKRPlayerController* AKRStartingPod::GetLocalOwnerController() const
{
	const AKRCharacterPlayer* const Character = GetOwnerPlayer();
	// Null on every machine but the one that controls the owner. The code for camera, HUD and look
	// input asks this method, so it leaves other players' machines alone.
	return Character && Character->IsLocallyControlled() ? Character->GetController<AKRPlayerController>() : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// The states of the sequence

bool AKRStartingPod::IsIntroSequencePlaying() const
{
	// True in all three states between start and end, thus also after the player has left the pod
	// while the sequence runs on.
	return mLocalIntroSequenceState != EIntroSequencePlayState::None && mLocalIntroSequenceState != EIntroSequencePlayState::Finished;
}

void AKRStartingPod::RequestSetupIntroSequence()
{
	if( mLocalIntroSequenceState == EIntroSequencePlayState::None )
	{
		// Set before the event runs, because PlayLevelSequence may call StopIntroSequence at once,
		// and that can only finish a sequence that counts as playing.
		mLocalIntroSequenceState = EIntroSequencePlayState::SequencePlaying;
		SetActorTickEnabled( true );
		Local_SetupIntroSequence();
	}
}

void AKRStartingPod::RequestDropPodExit()
{
	if( mLocalIntroSequenceState == EIntroSequencePlayState::SequencePlaying )
	{
		mLocalIntroSequenceState = EIntroSequencePlayState::SequencePlaying_DropPodExited;
		// Tick only keeps a seated player in place and does nothing of its own in the later
		// states.
		SetActorTickEnabled( false );
		Local_ExitDropPod();
	}
}

void AKRStartingPod::RequestAllowLookAround()
{
	// Looking around is allowed only after the exit, whose event has blocked look input and
	// detached the character.
	if( mLocalIntroSequenceState == EIntroSequencePlayState::SequencePlaying_DropPodExited )
	{
		mLocalIntroSequenceState = EIntroSequencePlayState::SequencePlaying_LookAround;
		Local_AllowLookAround();
	}
}

void AKRStartingPod::StopIntroSequence( bool stopSequencePlayer )
{
	// These two calls catch up on steps not yet taken. Stopped while still seated, the state runs
	// through exit and look around to Finished within this call. Stopped later, the calls for
	// steps already taken do nothing.
	RequestDropPodExit();
	RequestAllowLookAround();
	// Only None and Finished get here with another state, so a pod that never started or has
	// already ended is left as it is.
	if( mLocalIntroSequenceState != EIntroSequencePlayState::SequencePlaying_LookAround )
	{
		return;
	}
	// Set before the cleanup, so a nested or repeated call returns above and does not end the
	// sequence twice.
	mLocalIntroSequenceState = EIntroSequencePlayState::Finished;
	Local_EndIntroSequence();

	if( IsValid( mLevelSequenceActor ) )
	{
		if( stopSequencePlayer )
		{
			mLevelSequenceActor->GetSequencePlayer()->Stop();
		}
		mLevelSequenceActor->Destroy();
	}
	mLevelSequenceActor = nullptr;
	// Comes last, since the events above need the owner to find the player. On the server this
	// change also replicates, and OnRep_Owner then ends the sequence on clients that still play
	// it.
	SetOwner( nullptr );
}

// ---------------------------------------------------------------------------------------------------------------------
// Setting the sequence up

void AKRStartingPod::Local_SetupIntroSequence_Implementation()
{
	if( HasAuthority() )
	{
		// Nobody new can join while the sequence runs. Local_EndIntroSequence opens the session
		// again, so each start must reach that end.
		AllowNewSessionMembers( false );
	}
	else
	{
		SetActorLocation( mDropPodSpawnLocation );
	}
	if( AKRCharacterPlayer* const Character = GetOwnerPlayer() )
	{
		Character->mIntroSequenceStartingPod = this;
		// Seating goes first, because TakeOverPlayer aims the limited view along the rotation that
		// the character gets here.
		SeatOwner( *Character );
		TakeOverPlayer( *Character );
	}
	// Comes last, since a failure to create the player ends the sequence at once, and that undoes
	// the seating done above.
	PlayLevelSequence();
}

void AKRStartingPod::Tick( float dt )
{
	Super::Tick( dt );

	// The pod spawns before its owner is possessed, and a client may get the owner before its controller. Possessing resets the movement mode.
	AKRCharacterPlayer* const Character = GetOwnerPlayer();
	// Without an owner character there is nobody to hold in the seat, and after the exit nobody
	// should be put back.
	if( !Character || mLocalIntroSequenceState != EIntroSequencePlayState::SequencePlaying )
	{
		return;
	}
	// The server tells how another player moves, and may let him out before this machine hears that the sequence has ended.
	if( Character->GetLocalRole() != ROLE_SimulatedProxy
		&& !CastChecked<UKRCharacterMovementComponent>( Character->GetCharacterMovement() )->IsInCustomMode( ECustomMovementMode::CMM_Cinematic ) )
	{
		SeatOwner( *Character );
	}
	// If possession comes after the setup, the remembered controller is still null and differs
	// from the new one. TakeOverPlayer stores the new one, so it runs once for each change and not
	// on every tick.
	if( Character->GetController() != mSeatedController.Get() )
	{
		TakeOverPlayer( *Character );
	}
}

void AKRStartingPod::SeatOwner( AKRCharacterPlayer& character )
{
	// The capsule sits inside a mesh that blocks everything, so its collision stays off until
	// Local_AllowLookAround.
	character.GetCapsuleComponent()->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	// Tick looks for this mode to tell whether the character is still seated.
	character.GetCharacterMovement()->SetMovementMode( MOVE_Custom, static_cast<uint8>( ECustomMovementMode::CMM_Cinematic ) );
	character.GetCharacterMovement()->StopMovementImmediately();

	// Attaching comes before the offsets below, which are relative to the pod.
	character.AttachToActor( this, FAttachmentTransformRules( EAttachmentRule::SnapToTarget, true ) );
	character.SetActorRelativeLocation( mDropPodAttachmentRelativeLocation );
	// With these two flags on, the control rotation would turn the character away from the fixed
	// relative rotation set below.
	character.bUseControllerRotationPitch = false;
	character.bUseControllerRotationYaw = false;
	character.SetActorRelativeRotation( mCameraLockLookRotator );
}

void AKRStartingPod::TakeOverPlayer( AKRCharacterPlayer& character )
{
	mSeatedController = character.GetController();
	// Once true, this stays true, even if the player leaves and his controller becomes invalid.
	mHasSeatedPlayer |= mSeatedController.IsValid();
	if( HasAuthority() )
	{
		// A character in the pod is not saved, so after a save of this time its player needs his starting gear again.
		mHasSeatedPlayer |= SetHasReceivedInitialItems( character, false );
	}
	// The flag above belongs to the server, while the view and the HUD belong to the machine of
	// the player. On a listen server whose host sits in the pod, both parts run.
	if( AKRPlayerController* const Controller = GetLocalOwnerController() )
	{
		LimitView( *Controller, character.GetActorRotation() );
		SetSurroundingsHidden( *Controller, true );
	}
}

void AKRStartingPod::LimitView( AKRPlayerController& controller, const FRotator& lookRotation )
{
	if( APlayerCameraManager* const Camera = controller.PlayerCameraManager )
	{
		// Kept in a field because the limits are lifted at different times: the one on looking at
		// the exit, the one on the field of view when the player may look around.
		mCameraModifierLimitFOV = FindOrAddCameraModifier( *Camera, mLimitFOVModifierClass );
		if( mCameraModifierLimitFOV )
		{
			mCameraModifierLimitFOV->SetTargetFOV( mIntroSequencePlayerCameraFOV );
		}
		mCameraModifierLimitLook = FindOrAddCameraModifier( *Camera, mLimitLookModifierClass );
		if( mCameraModifierLimitLook )
		{
			mCameraModifierLimitLook->SetDefaultLookRotator( lookRotation );
		}
	}
	// Done even without a camera manager, so that the control rotation matches the seat in any
	// case.
	controller.SetControlRotation( lookRotation );
}

// Called with true when the player is taken over and with false at the end of the sequence. The
// HUD and the proximity subsystem are each skipped if there is none.
void AKRStartingPod::SetSurroundingsHidden( AKRPlayerController& controller, bool isHidden )
{
	if( AKRHUD* const HUD = controller.GetHUD<AKRHUD>() )
	{
		HUD->SetPartialTavriMode( isHidden );
	}
	if( AKRProximitySubsystem* const Proximity = AKRProximitySubsystem::GetProximitySubsystem( this ) )
	{
		Proximity->SetActorHiddenInGame( isHidden );
	}
}

void AKRStartingPod::PlayLevelSequence()
{
	ALevelSequenceActor* SequenceActor = nullptr;
	ULevelSequencePlayer* const Player = ULevelSequencePlayer::CreateLevelSequencePlayer(
		this, mIntroLevelSequence.LoadSynchronous(), FMovieSceneSequencePlaybackSettings(), SequenceActor );
	if( !Player )
	{
		// Without a sequence nothing would ever let the player out, so he is released at once.
		// There is no player to stop, hence the false.
		StopIntroSequence( false );
		return;
	}
	mLevelSequenceActor = SequenceActor;
	// Binding comes before Play, so the sequence has its actors from its first frame.
	Local_BindIntroLevelSequence( SequenceActor );
	Player->OnFinished.AddDynamic( this, &AKRStartingPod::OnIntroSequenceEnded );
	Player->Play();
}

void AKRStartingPod::AllowNewSessionMembers( bool allow ) const
{
	const UGameInstance* const GameInstance = GetGameInstance();
	const UCommonUserSubsystem* const Users = GameInstance ? GameInstance->GetSubsystem<UCommonUserSubsystem>() : nullptr;
	const ULocalUserInfo* const User = Users ? Users->GetUserInfoForLocalPlayer( GameInstance->GetFirstGamePlayer() ) : nullptr;
	// Any missing link, from the game instance to the session, ends in null and makes the call do
	// nothing, as in a game without a session.
	if( USessionInformation* const Session = User ? User->GetGameSession() : nullptr )
	{
		Session->ApplyAllowNewMembers( allow );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Letting the player out

void AKRStartingPod::Local_ExitDropPod_Implementation()
{
	AKRCharacterPlayer* const Character = GetOwnerPlayer();
	if( !Character )
	{
		return;
	}
	// Keeps the character where the seat was in the world, so he does not jump when the attachment
	// ends.
	Character->DetachFromActor( FDetachmentTransformRules::KeepWorldTransform );
	// SeatOwner has switched both flags off. They go back to the defaults of the character's own
	// class, which need not be true.
	const APawn* const Defaults = GetDefault<APawn>( Character->GetClass() );
	Character->bUseControllerRotationPitch = Defaults->bUseControllerRotationPitch;
	Character->bUseControllerRotationYaw = Defaults->bUseControllerRotationYaw;
	Character->SetActorRotation( GetExitRotation() );
	// The control rotation has to follow the actor's, or a flag restored above would turn the
	// character back to the old view.
	SetViewRotationOf( *Character, GetExitRotation() );
	if( Character->GetLocalRole() == ROLE_SimulatedProxy )
	{
		// If this machine has heard of the pod after the player had left it, the server does not tell his place again until he moves.
		Character->OnRep_AttachmentReplication();
	}

	if( AKRPlayerController* const Controller = GetLocalOwnerController() )
	{
		// Ignoring look input is counted, so this call needs exactly one matching call with false,
		// which Local_AllowLookAround makes. StopIntroSequence sees to it that this step is not
		// left out.
		Controller->SetIgnoreLookInput( true );
		if( Controller->PlayerCameraManager )
		{
			Controller->PlayerCameraManager->RemoveCameraModifier( mCameraModifierLimitLook );
		}
	}
}

void AKRStartingPod::Local_AllowLookAround_Implementation()
{
	if( AKRCharacterPlayer* const Character = GetOwnerPlayer() )
	{
		// Another player may already drive before this machine hears that he has left the pod.
		if( !Character->GetDrivenVehicle() )
		{
			Character->GetCapsuleComponent()->SetCollisionEnabled( ECollisionEnabled::QueryAndPhysics );
		}
		if( Character->GetLocalRole() != ROLE_SimulatedProxy )
		{
			// Leaves the seated mode without assuming ground under the character. He lands by
			// himself if there is some.
			Character->GetCharacterMovement()->SetMovementMode( MOVE_Falling );
		}
	}
	if( AKRPlayerController* const Controller = GetLocalOwnerController() )
	{
		Controller->SetIgnoreLookInput( false );
	}
	// Set only where a local player was taken over, so no test for the controller is needed. It is
	// reset even if that player is gone by now.
	if( mCameraModifierLimitFOV )
	{
		mCameraModifierLimitFOV->ResetTargetFOV();
		mCameraModifierLimitFOV = nullptr;
	}
}

void AKRStartingPod::Local_EndIntroSequence_Implementation()
{
	// The owner is still set here, as StopIntroSequence clears it only after this event.
	AKRCharacterPlayer* const Character = GetOwnerPlayer();
	AKRPlayerController* const LocalController = GetLocalOwnerController();
	// A client has authority over a pod that the server has torn off.
	if( GetNetMode() != NM_Client )
	{
		AllowNewSessionMembers( true );
		if( Character )
		{
			// Reverses what TakeOverPlayer did to the flag, so a later save no longer marks the
			// player as lacking his starting gear.
			SetHasReceivedInitialItems( *Character, true );
		}
	}

	if( AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( GetWorld() ) )
	{
		// Only the machine whose player sat in the pod withdraws the offer to skip. The two calls
		// below run on each machine that ends the sequence.
		if( LocalController )
		{
			Tutorial->SetCanSkipTutorialIntro( false );
		}
		Tutorial->IntroDone();
		Tutorial->CompleteOnboardingStep( mPlanetFallOnboardingStep );
	}

	if( LocalController )
	{
		SetSurroundingsHidden( *LocalController, false );
	}
	if( Character )
	{
		// Removes the link back to the pod that Local_SetupIntroSequence has set.
		Character->mIntroSequenceStartingPod = nullptr;
	}
	AddAsRepresentation();
}

// ---------------------------------------------------------------------------------------------------------------------
// Skipping

void AKRStartingPod::AllowSkippingOnboarding( bool bAllowSkippingOnboarding )
{
	AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( GetWorld() );
	// Has an effect only for the local owner and while his sequence runs, so a late call cannot
	// offer a skip after the end.
	if( Tutorial && GetLocalOwnerController() && IsIntroSequencePlaying() )
	{
		Tutorial->SetCanSkipTutorialIntro( bAllowSkippingOnboarding );
	}
}

void AKRStartingPod::RequestSkipIntroSequence()
{
	// The request travels over the owner's connection, so it must leave before the local skip clears the owner.
	Server_RequestSkipIntroSequence();
	Local_RequestSkipIntroSequence();
}

void AKRStartingPod::Local_RequestSkipIntroSequence()
{
	if( IsIntroSequencePlaying() )
	{
		// Fetched now because StopIntroSequence clears the owner, and the character is still
		// needed afterwards.
		AKRCharacterPlayer* const Character = GetOwnerPlayer();
		Local_SkipIntroSequence();
		StopIntroSequence( true );
		if( Character )
		{
			// Must follow the stop, which leaves the character falling at the seat. This step
			// moves him out and sets him walking.
			Local_PostSkipIntroSequence( Character );
		}
	}
}

void AKRStartingPod::Server_RequestSkipIntroSequence_Implementation()
{
	// Reaches the other machines only with the skip event. Their sequence ends when the cleared
	// owner arrives.
	Multicast_SkipIntroSequence();
	// A host who owns the pod runs the full skip himself in RequestSkipIntroSequence. For a remote
	// owner the server has to do it here.
	if( const AKRCharacterPlayer* const Character = GetOwnerPlayer(); Character && !Character->IsLocallyControlled() )
	{
		Local_RequestSkipIntroSequence();
	}
}

void AKRStartingPod::Multicast_SkipIntroSequence_Implementation() { Local_SkipIntroSequence(); }

// Empty by default. An override must bear being called twice for one skip: on the server of a
// remote owner it runs once through the multicast and once through Local_RequestSkipIntroSequence.
void AKRStartingPod::Local_SkipIntroSequence_Implementation() {}

void AKRStartingPod::Local_PostSkipIntroSequence_Implementation( AKRCharacterPlayer* CharacterPlayer )
{
	const FRotator Rotation = GetExitRotation();
	// The direction is flattened, so a tilted exit rotation does not lift or sink the player. With
	// pitch -30, yaw 90 and a distance of 300 he lands 300 units along Y at the height of the
	// spawn location. The last argument skips the check for free space.
	CharacterPlayer->TeleportTo( mDropPodSpawnLocation + Rotation.Vector().GetSafeNormal2D() * mSkipIntroForwardDistance, Rotation, false, true );
	CharacterPlayer->GetCharacterMovement()->SetMovementMode( MOVE_Walking );
	SetViewRotationOf( *CharacterPlayer, Rotation );
}

// ---------------------------------------------------------------------------------------------------------------------
// Dismantling

void AKRStartingPod::GetDismantleRefund_Implementation( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const
{
	// The refund is the same with and without build costs, and it is added to whatever the caller
	// has already gathered.
	out_refund.Append( mDismantleStacks );
}

FVector AKRStartingPod::GetRefundSpawnLocationAndArea_Implementation( const FVector& aimHitLocation, float& out_radius ) const
{
	// In Unreal units, thus 10 metres around the point the player aimed at.
	out_radius = 1000.f;
	return aimHitLocation;
}

void AKRStartingPod::Dismantle_Implementation()
{
	// A second request in the same frame must not report the dismantling to the tutorial again.
	if( mIsDismantled )
	{
		return;
	}
	mIsDismantled = true;
	if( AKRTutorialIntroManager* const Tutorial = HasAuthority() ? AKRTutorialIntroManager::Get( GetWorld() ) : nullptr )
	{
		Tutorial->OnDismantleDropPod();
	}
	// Has to come while the actor still exists. A torn off copy has authority on its client, which
	// is why Local_EndIntroSequence asks for the net mode instead.
	TearOff();
	// Leads to Destroyed, which lets out a player who is still in the pod.
	Destroy();
}

void AKRStartingPod::StartIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter )
{
	UKRBlueprintFunctionLibrary::ShowOutline( mDropPodMeshComponent, EOutlineColor::OC_DISMANTLE );
}

void AKRStartingPod::StopIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter )
{
	UKRBlueprintFunctionLibrary::HideOutline( mDropPodMeshComponent );
}
