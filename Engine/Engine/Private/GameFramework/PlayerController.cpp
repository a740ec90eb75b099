/*
 * Ties a player, either a local one or a net connection, to a pawn, a camera and a HUD. SetPlayer
 * attaches the player and, for a local one, starts input; each tick then processes input, turns
 * the view and clears the rotation it used. The server possesses a pawn in OnPossess and calls
 * ClientRestart, whose acknowledgement comes back into AcknowledgedPawn, so that
 * ServerCheckClientPossession can find and repair a mismatch. ChangeState pairs the entry and exit
 * code of the spectating and playing states.
 */
#include "GameFramework/PlayerController.h"

#include "Camera/PlayerCameraManager.h"
#include "Components/InputComponent.h"
#include "CoreGlobals.h"
#include "Engine/Engine.h"
#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "Engine/NetConnection.h"
#include "Engine/World.h"
#include "GameFramework/CheatManager.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/HUD.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerInput.h"
#include "GameFramework/PlayerState.h"
#include "GameFramework/SpectatorPawn.h"
#include "GameFramework/WorldSettings.h"
#include "UObject/Package.h"
#include "WorldPartition/WorldPartitionStreamingSource.h"

DEFINE_LOG_CATEGORY_STATIC(LogPlayerController, Log, All);

APlayerController::APlayerController(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bPlayerIsWaiting(false)
	, bShowMouseCursor(false)
	, bEnableClickEvents(false)
	, bEnableMouseOverEvents(false)
	, bAutoManageActiveCameraTarget(true)
	, bShouldPerformFullTickWhenPaused(false)
	, bCinematicMode(false)
	, bCinemaDisableInputMove(false)
	, bCinemaDisableInputLook(false)
	, bShortConnectTimeOut(false)
	, SpawnLocation(FVector::ZeroVector)
	, RotationInput(FRotator::ZeroRotator)
{
	bIsPlayerController = true;
	bReplicates = true;
	// TickActor still reads input during a pause, so the controller has to tick then; otherwise no
	// key could end the pause.
	PrimaryActorTick.bTickEvenWhenPaused = true;
	PlayerCameraManagerClass = APlayerCameraManager::StaticClass();
	CheatClass = UCheatManager::StaticClass();
}

void APlayerController::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	if (IsValid(this) && GetNetMode() != NM_Client)
	{
		InitPlayerState();
	}
	// Super and InitPlayerState run code that may destroy this controller, so validity is checked
	// again.
	if (IsValid(this))
	{
		SpawnPlayerCameraManager();
		AddCheats();
		bPlayerIsWaiting = true;
		// Set directly, not through ChangeState, so BeginSpectatingState does not run:
		// SpawnSpectatorPawn needs Player, which SetPlayer assigns. ChangeState(NAME_Spectating)
		// returns early while this value stands.
		StateName = NAME_Spectating;
	}
}

void APlayerController::InitPlayerState()
{
	if (GetNetMode() == NM_Standalone || HasAuthority())
	{
		Super::InitPlayerState();
	}
}

void APlayerController::CleanupPlayerState()
{
	if (PlayerState)
	{
		PlayerState->OnDeactivated();
	}
	PlayerState = nullptr;
}

void APlayerController::PostNetInit() { Super::PostNetInit(); }

void APlayerController::Destroyed()
{
	if (GetPawn())
	{
		if (HasAuthority())
		{
			PawnLeavingGame();
		}
		else
		{
			UnPossess();
		}
	}
	// Comes before the camera manager is destroyed, because SetViewTarget still uses it when the
	// spectator pawn is the view target.
	DestroySpectatorPawn();
	if (MyHUD)
	{
		MyHUD->Destroy();
		MyHUD = nullptr;
	}
	if (PlayerCameraManager)
	{
		PlayerCameraManager->Destroy();
		PlayerCameraManager = nullptr;
	}
	// The player may have left during a pause that only he could end.
	if (AGameModeBase* GameMode = GetWorld()->GetAuthGameMode())
	{
		GameMode->ForceClearUnpauseDelegates(this);
	}
	PlayerInput = nullptr;
	CheatManager = nullptr;
	Super::Destroyed();
}

void APlayerController::PawnLeavingGame()
{
	UnPossess(); // the pawn stays in the world
}

void APlayerController::SetPlayer(UPlayer* InPlayer)
{
	check(InPlayer);
	if (InPlayer->PlayerController && InPlayer->PlayerController != this)
	{
		InPlayer->PlayerController->Player = nullptr;
	}
	Player = InPlayer;
	InPlayer->PlayerController = this;
	if (UNetConnection* Connection = Cast<UNetConnection>(InPlayer))
	{
		// On the server a remote player is its net connection. It needs no PlayerInput here, since
		// its keys are read on its own machine.
		NetConnection = Connection;
		Connection->OwningActor = this;
	}
	else
	{
		// Needs Player to be set, because InitInputSystem does nothing when GetLocalPlayer()
		// returns null.
		InitInputSystem();
		if (ULocalPlayer* const LocalPlayer = Cast<ULocalPlayer>(InPlayer))
		{
			LocalPlayer->ReceivedPlayerController(this);
		}
	}
	ReceivedPlayer();
}

ULocalPlayer* APlayerController::GetLocalPlayer() const { return Cast<ULocalPlayer>(Player); }

bool APlayerController::IsLocalController() const
{
	// An attached Player decides by its type. Without one, a client or standalone game asks the
	// base class, while a server answers false, since the controller may be meant for a remote
	// player.
	if (Player)
	{
		return Player->IsA<ULocalPlayer>();
	}
	return GetNetMode() == NM_Client || (GetNetMode() == NM_Standalone) ? Super::IsLocalController() : false;
}

bool APlayerController::IsPrimaryPlayer() const
{
	const ULocalPlayer* LocalPlayer = GetLocalPlayer();
	return LocalPlayer && LocalPlayer->IsPrimaryPlayer();
}

bool APlayerController::CanRestartPlayer() { return PlayerState && !PlayerState->IsOnlyASpectator() && HasClientLoadedCurrentWorld(); }

void APlayerController::SetNetSpeed(int32 NewSpeed)
{
	if (UNetConnection* Connection = GetNetConnection())
	{
		Connection->SetNetSpeed(NewSpeed);
	}
	else if (Player)
	{
		Player->CurrentNetSpeed = NewSpeed;
	}
}

bool APlayerController::HasClientLoadedCurrentWorld()
{
	// A controller without a net connection, such as a local player's, has no remote world to wait
	// for. The play-in-editor prefix is removed from this world's name before the comparison.
	const UNetConnection* Connection = GetNetConnection();
	return !Connection || Connection->ClientWorldPackageName.IsNone()
		|| Connection->ClientWorldPackageName == FName(*UWorld::RemovePIEPrefix(GetWorld()->GetOutermost()->GetName()));
}

// ---------------------------------------------------------------------------------------------------------------------
// Ticking

void APlayerController::TickActor(float DeltaTime, ELevelTick TickType, FActorTickFunction& ThisTickFunction)
{
	// In a pause PlayerTick still runs for input, but Tick is skipped unless a full tick is
	// wanted.
	if (TickType == LEVELTICK_PauseTick && !ShouldPerformFullTickWhenPaused())
	{
		if (PlayerInput)
		{
			PlayerTick(DeltaTime);
		}
		RotationInput = FRotator::ZeroRotator;
		return;
	}
	if (PlayerInput || IsLocalController())
	{
		PlayerTick(DeltaTime);
	}
	// PlayerTick runs input handlers, and one of them may have destroyed this controller.
	if (IsValid(this))
	{
		Tick(DeltaTime);
	}
	// Rotation adds up within one tick only: AddYawInput(2) and AddYawInput(3) leave a yaw of 5
	// for UpdateRotation, which must not be applied again in the next tick.
	RotationInput = FRotator::ZeroRotator;
}

bool APlayerController::ShouldPerformFullTickWhenPaused() const { return bShouldPerformFullTickWhenPaused; }

void APlayerController::PlayerTick(float DeltaTime)
{
	// Both pointers must agree, so a controller whose player has moved to another one handles no
	// more input.
	if (Player && Player->PlayerController == this)
	{
		ProcessPlayerInput(DeltaTime, GetWorld()->IsPaused());
		UpdateRotation(DeltaTime);
	}
}

void APlayerController::UpdateRotation(float DeltaTime)
{
	// ProcessViewRotation takes both rotations by reference, so it can limit the view before it
	// becomes the control rotation. Without a camera manager RotationInput has no effect.
	if (PlayerCameraManager)
	{
		FRotator ViewRotation = GetControlRotation();
		FRotator DeltaRotation = RotationInput;
		PlayerCameraManager->ProcessViewRotation(DeltaTime, ViewRotation, DeltaRotation);
		SetControlRotation(ViewRotation);
	}
	if (GetPawn())
	{
		GetPawn()->FaceRotation(GetControlRotation(), DeltaTime);
	}
}

void APlayerController::AddPitchInput(float Val) { RotationInput.Pitch += IsLookInputIgnored() ? 0.f : Val; }

void APlayerController::AddYawInput(float Val) { RotationInput.Yaw += IsLookInputIgnored() ? 0.f : Val; }

// ---------------------------------------------------------------------------------------------------------------------
// Possession and states

void APlayerController::OnPossess(APawn* PawnToPossess)
{
	// A player who may only watch gets no pawn. Null does not release the present pawn; UnPossess
	// does that.
	if (!PawnToPossess || (PlayerState && PlayerState->IsOnlyASpectator()))
	{
		return;
	}
	// Both old bonds are cut first, that of this controller with its former pawn and that of the
	// new pawn with its former controller. Possessing the same pawn again skips both and repeats
	// the restart.
	if (GetPawn() && GetPawn() != PawnToPossess)
	{
		UnPossess();
	}
	if (PawnToPossess->GetController() && PawnToPossess->GetController() != this)
	{
		PawnToPossess->GetController()->UnPossess();
	}
	PawnToPossess->PossessedBy(this);
	// Otherwise the next UpdateRotation could turn the pawn to the old control rotation.
	SetControlRotation(PawnToPossess->GetActorRotation());
	SetPawn(PawnToPossess);
	if (PawnToPossess->PrimaryActorTick.bStartWithTickEnabled)
	{
		PawnToPossess->SetActorTickEnabled(true);
	}
	// Must precede ClientRestart, which for a local player runs at once and sets AcknowledgedPawn;
	// a later reset would wipe that out.
	AcknowledgedPawn = nullptr;
	if (!IsLocalController())
	{
		PawnToPossess->DispatchRestart(false); // a local player's pawn is restarted by ClientRestart
	}
	ClientRestart(GetPawn());
	ChangeState(NAME_Playing);
	if (bAutoManageActiveCameraTarget)
	{
		AutoManageActiveCameraTarget(GetPawn());
	}
}

void APlayerController::OnUnPossess()
{
	if (APawn* OldPawn = GetPawn())
	{
		if (HasAuthority())
		{
			OldPawn->SetReplicates(true);
		}
		OldPawn->UnPossessed();
		if (GetViewTarget() == OldPawn)
		{
			SetViewTarget(this);
		}
	}
	SetPawn(nullptr);
}

void APlayerController::AcknowledgePossession(APawn* P)
{
	// Only a local player's machine confirms a pawn. The server call also carries null, which
	// shows that the client has no pawn yet.
	if (GetLocalPlayer())
	{
		AcknowledgedPawn = P;
		if (P)
		{
			P->RecalculateBaseEyeHeight();
		}
		ServerAcknowledgePossession(P);
	}
}

void APlayerController::ChangeState(FName NewState)
{
	if (NewState == StateName)
	{
		return;
	}
	// Exit code runs while StateName still holds the old state, entry code after Super has changed
	// it. From spectating to playing the order is EndSpectatingState, Super::ChangeState,
	// BeginPlayingState.
	if (StateName == NAME_Spectating)
	{
		EndSpectatingState();
	}
	else if (StateName == NAME_Playing)
	{
		EndPlayingState();
	}
	Super::ChangeState(NewState);
	if (StateName == NAME_Spectating)
	{
		BeginSpectatingState();
	}
	else if (StateName == NAME_Playing)
	{
		bPlayerIsWaiting = false;
		BeginPlayingState();
	}
}

void APlayerController::BeginSpectatingState()
{
	if (GetPawn() && HasAuthority())
	{
		UnPossess();
	}
	// Must come first: SpawnSpectatorPawn returns null while a spectator pawn exists, and
	// SetSpectatorPawn would then overwrite the pointer and leave the old pawn in the world.
	DestroySpectatorPawn();
	SetSpectatorPawn(SpawnSpectatorPawn());
}

void APlayerController::EndSpectatingState()
{
	if (PlayerState)
	{
		if (PlayerState->IsOnlyASpectator())
		{
			UE_LOG(LogPlayerController, Warning, TEXT("Spectator only UPlayer* leaving spectating state"));
		}
		PlayerState->SetIsSpectator(false);
	}
	bPlayerIsWaiting = false;
	DestroySpectatorPawn();
}

void APlayerController::FailedToSpawnPawn()
{
	Super::FailedToSpawnPawn();
	ChangeState(NAME_Inactive);
	ClientGotoState(NAME_Inactive);
}

ASpectatorPawn* APlayerController::SpawnSpectatorPawn()
{
	// Only a local player who watches the world needs a spectator pawn.
	const AGameStateBase* GameState = GetWorld()->GetGameState();
	if (SpectatorPawn || !IsLocalController() || !Player || !GameState || !GameState->SpectatorClass)
	{
		return nullptr;
	}
	FActorSpawnParameters Params;
	Params.Owner = this;
	Params.ObjectFlags = RF_Transient;
	ASpectatorPawn* Spawned = GetWorld()->SpawnActor<ASpectatorPawn>(GameState->SpectatorClass, GetActorLocation(), GetControlRotation(), Params);
	if (Spawned)
	{
		Spawned->SetReplicates(false);
		// Unlike OnPossess this does not call SetPawn, so GetPawn() does not return the spectator
		// pawn; GetPawnOrSpectator() does.
		Spawned->PossessedBy(this);
		Spawned->DispatchRestart(true);
	}
	return Spawned;
}

void APlayerController::SetSpectatorPawn(ASpectatorPawn* NewSpectatorPawn)
{
	SpectatorPawn = NewSpectatorPawn;
	if (SpectatorPawn)
	{
		AttachToPawn(SpectatorPawn);
		AutoManageActiveCameraTarget(SpectatorPawn);
	}
}

void APlayerController::DestroySpectatorPawn()
{
	if (SpectatorPawn)
	{
		ASpectatorPawn* Old = SpectatorPawn;
		// Cleared first, so code reached through SetViewTarget or Destroy no longer finds the
		// dying pawn here.
		SpectatorPawn = nullptr;
		if (GetViewTarget() == Old)
		{
			SetViewTarget(this);
		}
		Old->UnPossessed();
		Old->Destroy();
	}
}

APawn* APlayerController::GetPawnOrSpectator() const { return GetPawn() ? GetPawn() : GetSpectatorPawn(); }

// ---------------------------------------------------------------------------------------------------------------------
// View

void APlayerController::SpawnPlayerCameraManager()
{
	FActorSpawnParameters Params;
	Params.Owner = this;
	Params.Instigator = GetInstigator();
	Params.ObjectFlags = RF_Transient;
	PlayerCameraManager = GetWorld()->SpawnActor<APlayerCameraManager>(
		PlayerCameraManagerClass ? *PlayerCameraManagerClass : APlayerCameraManager::StaticClass(), Params);
	if (PlayerCameraManager)
	{
		PlayerCameraManager->InitializeFor(this);
	}
}

void APlayerController::GetPlayerViewPoint(FVector& OutLocation, FRotator& OutRotation) const
{
	// Audio, level streaming and LastViewLocation all use this view, so they follow the camera
	// rather than the pawn.
	if (PlayerCameraManager)
	{
		PlayerCameraManager->GetCameraViewPoint(OutLocation, OutRotation);
	}
	else
	{
		Super::GetPlayerViewPoint(OutLocation, OutRotation);
	}
}

void APlayerController::UpdateCameraManager(float DeltaSeconds)
{
	if (PlayerCameraManager)
	{
		PlayerCameraManager->UpdateCamera(DeltaSeconds);
	}
	if (ULocalPlayer* LocalPlayer = GetLocalPlayer())
	{
		FRotator Rotation;
		GetPlayerViewPoint(LocalPlayer->LastViewLocation, Rotation);
	}
}

void APlayerController::GetAudioListenerPosition(FVector& OutLocation, FVector& OutFrontDir, FVector& OutRightDir) const
{
	FRotator Rotation;
	GetPlayerViewPoint(OutLocation, Rotation);
	const FQuat Orientation = Rotation.Quaternion();
	OutFrontDir = Orientation.GetForwardVector();
	OutRightDir = Orientation.GetRightVector();
}

bool APlayerController::GetStreamingSources(TArray<FWorldPartitionStreamingSource>& OutStreamingSources) const
{
	FVector Location;
	FRotator Rotation;
	GetPlayerViewPoint(Location, Rotation);
	OutStreamingSources.Emplace(GetFName(), Location, Rotation, EStreamingSourceTargetState::Activated);
	return true;
}

// A destroyed or missing target falls back to the controller, so the result is not null.
AActor* APlayerController::GetViewTarget() const { return IsValid(ViewTarget) ? ViewTarget.Get() : const_cast<APlayerController*>(this); }

void APlayerController::SetViewTarget(AActor* NewViewTarget)
{
	AActor* Old = ViewTarget;
	AActor* New = NewViewTarget ? NewViewTarget : this;
	if (Old == New)
	{
		return;
	}
	// Stored before the notifications, so EndViewTarget and BecomeViewTarget already find the new
	// target in GetViewTarget().
	ViewTarget = New;
	if (PlayerCameraManager)
	{
		PlayerCameraManager->ForgetClientView();
	}
	if (NetConnection)
	{
		NetConnection->ViewTarget = New;
	}
	if (IsValid(Old))
	{
		Old->EndViewTarget(this);
	}
	New->BecomeViewTarget(this);
	// Only a server tells a remote player. The client runs this method too but does not pass here,
	// so nothing is sent back.
	if (!IsLocalController() && GetNetMode() != NM_Client)
	{
		ClientSetViewTarget(New);
	}
}

void APlayerController::AutoManageActiveCameraTarget(AActor* SuggestedTarget)
{
	if (bAutoManageActiveCameraTarget)
	{
		SetViewTarget(SuggestedTarget);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Commands

void APlayerController::AddCheats(bool bForce)
{
	const AGameModeBase* GameMode = GetWorld()->GetAuthGameMode();
	// Clients have no game mode and so get no cheats. bForce skips AllowCheats only, and an
	// existing manager is kept.
	if (!CheatManager && CheatClass && GameMode && (bForce || const_cast<AGameModeBase*>(GameMode)->AllowCheats(this)))
	{
		CheatManager = NewObject<UCheatManager>(this, CheatClass);
		CheatManager->InitCheatManager();
	}
}

FString APlayerController::ConsoleCommand(const FString& Command, bool bWriteToLog)
{
	return Player ? Player->ConsoleCommand(Command, bWriteToLog) : FString();
}

bool APlayerController::SetPause(bool bPause, TDelegate<bool()> CanUnpauseDelegate)
{
	AGameModeBase* GameMode = GetNetMode() == NM_Client ? nullptr : GetWorld()->GetAuthGameMode();
	if (!GameMode)
	{
		return false;
	}
	const bool bWasPaused = IsPaused();
	if (bPause && !bWasPaused)
	{
		FCanUnpause CanUnpause;
		// An unbound delegate must not be executed, so without a condition CanUnpause stays
		// unbound. The lambda holds a copy, because it outlives this call.
		if (CanUnpauseDelegate.IsBound())
		{
			CanUnpause.BindLambda([CanUnpauseDelegate] { return CanUnpauseDelegate.Execute(); });
		}
		return GameMode->SetPause(this, CanUnpause);
	}
	if (!bPause && bWasPaused)
	{
		return GameMode->ClearPause();
	}
	return false;
}

bool APlayerController::IsPaused() const { return GetWorldSettings()->GetPauserPlayerState() != nullptr; }

void APlayerController::SetName(const FString& S)
{
	// ServerChangeName_Validate rejects an empty name, and a failed validation closes the client's
	// connection.
	if (!S.IsEmpty())
	{
		ServerChangeName(S);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Travel

void APlayerController::ClientTravel(const FString& URL, ETravelType TravelType, bool bSeamless)
{
	if (GetWorld()->IsServer() && GetNetConnection())
	{
		// The client will leave this world, so calls that are still on their way to it have no effect.
		bPlayerIsWaiting = true;
	}
	ClientTravelInternal(URL, TravelType, bSeamless);
}

void APlayerController::ClientTravelInternal_Implementation(const FString& URL, ETravelType TravelType, bool bSeamless)
{
	// The notifications come while the old world is still in use. SetClientTravel only records the
	// destination, and the engine travels in a later tick.
	PreClientTravel(URL, TravelType, bSeamless);
	if (UGameInstance* GameInstance = GetGameInstance())
	{
		GameInstance->NotifyPreClientTravel(URL, TravelType, bSeamless);
	}
	GEngine->SetClientTravel(GetWorld(), *URL, TravelType);
}

void APlayerController::ClientReturnToMainMenuWithTextReason_Implementation(const FText& ReturnReason)
{
	if (UGameInstance* GameInstance = GetGameInstance())
	{
		GameInstance->ReturnToMainMenu();
	}
}

void APlayerController::ClientWasKicked_Implementation(const FText& KickReason)
{
	UE_LOG(LogPlayerController, Warning, TEXT("Kicked: %s"), *KickReason.ToString());
}

// ---------------------------------------------------------------------------------------------------------------------
// Calls over the network

void APlayerController::ClientMessage_Implementation(const FString& S, FName Type, float MsgLifeTime) { UE_LOG(LogConsoleResponse, Display, TEXT("%s"), *S); }

void APlayerController::ClientGotoState_Implementation(FName NewState) { ChangeState(NewState); }

void APlayerController::ClientRestart_Implementation(APawn* NewPawn)
{
	ResetIgnoreInputFlags();
	// Precedes the null check, so the server also learns when the pawn has not reached this client
	// yet.
	AcknowledgePossession(NewPawn);
	SetPawn(NewPawn);
	if (!NewPawn)
	{
		return;
	}
	// Controller may be replicated later than this call arrives, so it is set here before the
	// restart.
	NewPawn->Controller = this;
	NewPawn->DispatchRestart(true);
	// On the authority OnPossess does both steps after this call.
	if (!HasAuthority())
	{
		ChangeState(NAME_Playing);
		if (bAutoManageActiveCameraTarget)
		{
			AutoManageActiveCameraTarget(NewPawn);
		}
	}
}

void APlayerController::ClientRetryClientRestart_Implementation(APawn* NewPawn)
{
	// A pawn that is already acknowledged is not restarted, which would reset the input flags for
	// nothing.
	if (NewPawn && NewPawn != AcknowledgedPawn)
	{
		SetPawn(NewPawn);
		NewPawn->Controller = this;
		ClientRestart_Implementation(NewPawn);
	}
}

void APlayerController::ClientSetViewTarget_Implementation(AActor* A, float BlendTime)
{
	// An actor the client does not know yet arrives as null; the server then checks whether the
	// pawn must be sent again.
	if (!A)
	{
		ServerCheckClientPossession();
		return;
	}
	SetViewTarget(A);
}

void APlayerController::ClientSetHUD_Implementation(TSubclassOf<AHUD> NewHUDClass)
{
	if (MyHUD)
	{
		MyHUD->Destroy();
		MyHUD = nullptr;
	}
	if (NewHUDClass && IsLocalController())
	{
		FActorSpawnParameters Parameters;
		Parameters.Owner = this;
		Parameters.ObjectFlags |= RF_Transient;
		MyHUD = GetWorld()->SpawnActor<AHUD>(NewHUDClass, Parameters);
	}
}

void APlayerController::SetCinematicMode(bool bInCinematicMode, bool bHidePlayer, bool bAffectsHUD, bool bAffectsMovement, bool bAffectsTurning)
{
	bCinematicMode = bInCinematicMode;
	// Leaving the mode shows the pawn whatever bHidePlayer says, so it cannot stay hidden because
	// of a differing argument.
	if (GetPawn() && (bHidePlayer || !bInCinematicMode))
	{
		GetPawn()->SetActorHiddenInGame(bInCinematicMode);
	}
	SetCinematicMode(bInCinematicMode, bAffectsMovement, bAffectsTurning);
	ClientSetCinematicMode(bInCinematicMode, bAffectsMovement, bAffectsTurning, bAffectsHUD);
}

void APlayerController::SetCinematicMode(bool bInCinematicMode, bool bAffectsMovement, bool bAffectsTurning)
{
	// SetIgnoreMoveInput counts its calls, so it is called only when the state changes. For a
	// local player each request runs this method twice, directly and through
	// ClientSetCinematicMode: the first call raises the count from 0 to 1, the second finds the
	// flag set. Entering twice and leaving once therefore ends at 0.
	if (bAffectsMovement && bCinemaDisableInputMove != bInCinematicMode)
	{
		SetIgnoreMoveInput(bInCinematicMode);
		bCinemaDisableInputMove = bInCinematicMode;
	}
	if (bAffectsTurning && bCinemaDisableInputLook != bInCinematicMode)
	{
		SetIgnoreLookInput(bInCinematicMode);
		bCinemaDisableInputLook = bInCinematicMode;
	}
}

void APlayerController::ClientSetCinematicMode_Implementation(bool bInCinematicMode, bool bAffectsMovement, bool bAffectsTurning, bool bAffectsHUD)
{
	SetCinematicMode(bInCinematicMode, bAffectsMovement, bAffectsTurning);
	if (MyHUD && bAffectsHUD)
	{
		MyHUD->bShowHUD = !bInCinematicMode;
	}
}

void APlayerController::ServerAcknowledgePossession_Implementation(APawn* P) { AcknowledgedPawn = P; }

bool APlayerController::ServerAcknowledgePossession_Validate(APawn* P) { return true; }

void APlayerController::ServerCheckClientPossession_Implementation()
{
	if (AcknowledgedPawn != GetPawn())
	{
		ClientRetryClientRestart(GetPawn());
	}
}

bool APlayerController::ServerCheckClientPossession_Validate() { return true; }

void APlayerController::ServerPause_Implementation()
{
	// A pause would stop the game and its autosaves for everybody, so only the operator of a dedicated server may start or end one.
	if (GetNetMode() != NM_DedicatedServer)
	{
		SetPause(!IsPaused());
	}
}

bool APlayerController::ServerPause_Validate() { return true; }

void APlayerController::ServerChangeName_Implementation(const FString& S)
{
	if (AGameModeBase* GameMode = GetWorld()->GetAuthGameMode())
	{
		// Only the first 20 characters are kept, however long the name that was sent.
		GameMode->ChangeName(this, S.Left(20), true);
	}
}

bool APlayerController::ServerChangeName_Validate(const FString& S) { return !S.IsEmpty(); }

void APlayerController::ServerUpdateCamera_Implementation(FVector_NetQuantize CamLoc, int32 CamPitchAndYaw)
{
	if (PlayerCameraManager)
	{
		PlayerCameraManager->ReceiveClientView(CamLoc, CamPitchAndYaw);
	}
}

bool APlayerController::ServerUpdateCamera_Validate(FVector_NetQuantize CamLoc, int32 CamPitchAndYaw) { return !CamLoc.ContainsNaN(); }

#include UE_INLINE_GENERATED_CPP_BY_NAME(PlayerController)
