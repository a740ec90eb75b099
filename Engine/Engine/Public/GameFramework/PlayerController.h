#pragma once

#include "Engine/NetSerialization.h"
#include "GameFramework/Controller.h"
#include "GameFramework/InputModes.h"
#include "PlayerController.generated.h"

class AHUD;
class APlayerCameraManager;
class ASpectatorPawn;
class UCheatManager;
class UInputMappingContext;
class ULocalPlayer;
class UNetConnection;
class UPlayer;
class UPlayerInput;
struct FInputKeyParams;
struct FKey;
struct FWorldPartitionStreamingSource;

/** The controller of a human player. The server has one for each player; a client has only its own. */
UCLASS(config=Game, BlueprintType, Blueprintable, meta=(ShortTooltip="A Player Controller is an actor responsible for controlling a Pawn used by the player."))
class ENGINE_API APlayerController : public AController
{
	GENERATED_BODY()

public:
	APlayerController(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** The local player or the connection behind this controller. */
	UPROPERTY(Transient)
	TObjectPtr<UPlayer> Player;

	UPROPERTY(Transient)
	TObjectPtr<AHUD> MyHUD;

	UPROPERTY(BlueprintReadOnly, Category=PlayerController)
	TObjectPtr<APlayerCameraManager> PlayerCameraManager;

	UPROPERTY(EditDefaultsOnly, BlueprintReadWrite, Category=PlayerController)
	TSubclassOf<APlayerCameraManager> PlayerCameraManagerClass;

	UPROPERTY(Transient, BlueprintReadOnly, Category="Cheat Manager")
	TObjectPtr<UCheatManager> CheatManager;

	UPROPERTY(EditDefaultsOnly, Category="Cheat Manager")
	TSubclassOf<UCheatManager> CheatClass;

	UPROPERTY(Transient)
	TObjectPtr<UPlayerInput> PlayerInput;

	UPROPERTY(EditDefaultsOnly, Category=Input)
	TSubclassOf<UPlayerInput> OverridePlayerInputClass;

	UPROPERTY(BlueprintReadOnly, Category=PlayerController)
	uint8 bPlayerIsWaiting : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MouseInterface)
	uint8 bShowMouseCursor : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MouseInterface)
	uint8 bEnableClickEvents : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MouseInterface)
	uint8 bEnableMouseOverEvents : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=PlayerController)
	uint8 bAutoManageActiveCameraTarget : 1;

	UPROPERTY(EditDefaultsOnly, Category=PlayerController)
	uint8 bShouldPerformFullTickWhenPaused : 1;

	UPROPERTY(Transient)
	uint8 bCinematicMode : 1;

	/** Whether the cinematic mode has made the controller ignore the move input, and the look input. */
	uint8 bCinemaDisableInputMove : 1;
	uint8 bCinemaDisableInputLook : 1;

	uint8 bShortConnectTimeOut : 1;

	/** The index of this player among the players of its connection. */
	UPROPERTY()
	uint8 NetPlayerIndex = 0;

	UPROPERTY(Transient)
	TObjectPtr<UNetConnection> NetConnection;

	UPROPERTY(Replicated)
	FVector SpawnLocation;

	/** The most bytes per second that the other side of the connection has asked for. */
	int32 ClientCap = 0;

	virtual void SetPlayer(UPlayer* InPlayer);
	virtual void ReceivedPlayer() {}
	UPlayer* GetPlayer() const { return Player; }
	ULocalPlayer* GetLocalPlayer() const;
	virtual bool IsLocalController() const override;
	virtual bool IsPrimaryPlayer() const;
	virtual bool CanRestartPlayer();

	virtual void GetPlayerViewPoint(FVector& OutLocation, FRotator& OutRotation) const override;
	virtual AActor* GetViewTarget() const override;
	virtual void SetViewTarget(AActor* NewViewTarget);
	/** Gives the place at which this player hears, and the directions to its front and right. Both are those of the view. */
	virtual void GetAudioListenerPosition(FVector& OutLocation, FVector& OutFrontDir, FVector& OutRightDir) const;
	virtual void AutoManageActiveCameraTarget(AActor* SuggestedTarget);
	virtual void SpawnPlayerCameraManager();
	/** Updates the camera manager. The world calls this once a frame, after everything has moved. */
	virtual void UpdateCameraManager(float DeltaSeconds);
	/** Appends the place around which the world streams in for this player. Returns whether it has appended any. */
	virtual bool GetStreamingSources(TArray<FWorldPartitionStreamingSource>& OutStreamingSources) const;
	APawn* GetPawnOrSpectator() const;
	ASpectatorPawn* GetSpectatorPawn() const { return SpectatorPawn; }
	virtual void SetSpectatorPawn(ASpectatorPawn* NewSpectatorPawn);
	virtual ASpectatorPawn* SpawnSpectatorPawn();
	virtual void DestroySpectatorPawn();
	UCheatManager* GetCheatManager() const { return CheatManager; }
	virtual void AddCheats(bool bForce = false);

	AHUD* GetHUD() const { return MyHUD; }
	template<class T> T* GetHUD() const { return Cast<T>(MyHUD); }

	virtual FString ConsoleCommand(const FString& Command, bool bWriteToLog = true);
	virtual bool SetPause(bool bPause, TDelegate<bool()> CanUnpauseDelegate = TDelegate<bool()>());
	bool IsPaused() const;
	void Pause() { SetPause(!IsPaused()); }
	UFUNCTION(Exec)
	virtual void SetName(const FString& S);
	virtual void AddRotationInput(const FRotator& Rotation) { RotationInput += Rotation; }
	virtual void AddPitchInput(float Val);
	virtual void AddYawInput(float Val);
	virtual void UpdateRotation(float DeltaTime);
	/** Creates the player input and the input component. Does nothing unless the player is local. */
	virtual void InitInputSystem();
	virtual void SetupInputComponent();
	/** Passes a key event on to the player input. Returns false if there is none, or if the key is not valid. */
	virtual bool InputKey(const FInputKeyParams& Params);
	bool IsInputKeyDown(const FKey& Key) const;
	virtual void FlushPressedKeys();
	/** These two switch the controller's own input component, and accept only this controller or null. */
	virtual void EnableInput(APlayerController* PlayerController) override;
	virtual void DisableInput(APlayerController* PlayerController) override;
	bool InputEnabled() const { return bInputEnabled; }
	virtual void PlayerTick(float DeltaTime);
	virtual void PushInputComponent(UInputComponent* Input);
	virtual bool PopInputComponent(UInputComponent* Input);
	bool ShouldShowMouseCursor() const { return bShowMouseCursor; }
	void SetShowMouseCursor(bool bShow) { bShowMouseCursor = bShow; }
	/** Begins or ends the cinematic mode, here and on the player's own machine. The flags say what it hides and which inputs it ignores. */
	virtual void SetCinematicMode(bool bInCinematicMode, bool bHidePlayer, bool bAffectsHUD, bool bAffectsMovement, bool bAffectsTurning);
	/** Applies the cinematic mode to the inputs of this machine alone. */
	virtual void SetCinematicMode(bool bInCinematicMode, bool bAffectsMovement, bool bAffectsTurning);
	/** Sets whether the game or the widgets receive the player's input. Does nothing for a player without a window. */
	virtual void SetInputMode(const FInputModeDataBase& InData);

	// --- Connection ---

	virtual void OnNetCleanup(UNetConnection* Connection) override;
	virtual UNetConnection* GetNetConnection() const override;
	virtual UPlayer* GetNetOwningPlayer() override;
	virtual bool DestroyNetworkActorHandled() override;
	/** Sets the bytes per second of this player's connection, within the limits of the net driver. */
	void SetNetSpeed(int32 NewSpeed);
	FString GetPlayerNetworkAddress();
	virtual bool HasClientLoadedCurrentWorld();
	virtual void PawnLeavingGame();
	virtual void InitPlayerState() override;
	virtual void CleanupPlayerState() override;
	virtual void PreClientTravel(const FString& PendingURL, ETravelType TravelType, bool bIsSeamlessTravel) {}
	/** Called on a controller that a seamless travel has taken along, when a world has been loaded. */
	virtual void NotifyLoadedWorld(FName WorldPackageName, bool bFinalDest) {}
	/** Makes this player's own machine travel to the URL. */
	void ClientTravel(const FString& URL, ETravelType TravelType, bool bSeamless = false);

	UFUNCTION(Reliable, Client)
	void ClientTravelInternal(const FString& URL, ETravelType TravelType, bool bSeamless = false);
	UFUNCTION(Reliable, Client)
	void ClientReturnToMainMenuWithTextReason(const FText& ReturnReason);
	UFUNCTION(Reliable, Client)
	void ClientWasKicked(const FText& KickReason);
	UFUNCTION(Reliable, Client)
	void ClientMessage(const FString& S, FName Type = NAME_None, float MsgLifeTime = 0.f);
	UFUNCTION(Client, Reliable)
	void ClientGotoState(FName NewState);
	UFUNCTION(Reliable, Client)
	void ClientRestart(APawn* NewPawn);
	UFUNCTION(Reliable, Client)
	void ClientRetryClientRestart(APawn* NewPawn);
	UFUNCTION(Reliable, Client)
	void ClientSetViewTarget(AActor* A, float BlendTime = 0.f);
	/** Replaces the HUD of a local player with one of this class; with a null class he has none. */
	UFUNCTION(Reliable, Client)
	void ClientSetHUD(TSubclassOf<AHUD> NewHUDClass);
	UFUNCTION(Reliable, Client)
	void ClientSetCinematicMode(bool bInCinematicMode, bool bAffectsMovement, bool bAffectsTurning, bool bAffectsHUD);
	UFUNCTION(Reliable, Server, WithValidation)
	void ServerAcknowledgePossession(APawn* P);
	UFUNCTION(Reliable, Server, WithValidation)
	void ServerCheckClientPossession();
	UFUNCTION(Reliable, Server, WithValidation)
	void ServerPause();
	UFUNCTION(Reliable, Server, WithValidation)
	void ServerChangeName(const FString& S);
	UFUNCTION(Unreliable, Server, WithValidation)
	void ServerUpdateCamera(FVector_NetQuantize CamLoc, int32 CamPitchAndYaw);

	/** The pawn whose possession the client has acknowledged to the server. */
	UPROPERTY()
	TObjectPtr<APawn> AcknowledgedPawn;

	virtual void PostInitializeComponents() override;
	virtual void Destroyed() override;
	virtual void TickActor(float DeltaTime, enum ELevelTick TickType, FActorTickFunction& ThisTickFunction) override;
	virtual void ChangeState(FName NewState) override;
	virtual void FailedToSpawnPawn() override;
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;
	virtual void OnActorChannelOpen(class FInBunch& InBunch, UNetConnection* Connection) override;
	virtual void OnSerializeNewActor(class FOutBunch& OutBunch) override;
	virtual void PostNetInit() override;

protected:
	virtual void OnPossess(APawn* PawnToPossess) override;
	virtual void OnUnPossess() override;
	virtual void AcknowledgePossession(APawn* P);
	bool ShouldPerformFullTickWhenPaused() const;
	virtual void ProcessPlayerInput(const float DeltaTime, const bool bGamePaused);
	/** Lists the input components from the bottom to the top: the pawn's, the controller's, and the pushed ones by their priority. */
	virtual void BuildInputStack(TArray<UInputComponent*>& InputStack);
	virtual void BeginPlayingState() {}
	virtual void EndPlayingState() {}
	virtual void BeginSpectatingState();
	virtual void EndSpectatingState();
	virtual void BeginInactiveState() override {}

	FRotator RotationInput;
	TArray<TWeakObjectPtr<UInputComponent>> CurrentInputStack;
	bool bInputEnabled = true;

private:
	UPROPERTY()
	TObjectPtr<ASpectatorPawn> SpectatorPawn;

	UPROPERTY()
	TObjectPtr<AActor> ViewTarget;
};
