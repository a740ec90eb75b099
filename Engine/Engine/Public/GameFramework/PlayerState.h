#pragma once

#include "GameFramework/Info.h"
#include "GameFramework/OnlineReplStructs.h"
#include "PlayerState.generated.h"

class AController;
class APawn;
class APlayerController;
class APlayerState;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams(FOnPlayerStatePawnSet, APlayerState*, Player, APawn*, NewPawn, APawn*, OldPawn);

/** The state of a player that replicates to everybody. It outlives the player's controller for a while. */
UCLASS(BlueprintType, Blueprintable, notplaceable)
class ENGINE_API APlayerState : public AInfo
{
	GENERATED_BODY()

public:
	APlayerState(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	float GetScore() const { return Score; }
	void SetScore(float NewScore) { Score = NewScore; }
	int32 GetPlayerId() const { return PlayerId; }
	void SetPlayerId(int32 NewId) { PlayerId = NewId; }
	/** Returns the ping in units of 4 milliseconds. */
	uint8 GetCompressedPing() const { return CompressedPing; }
	void SetCompressedPing(uint8 NewPing) { CompressedPing = NewPing; }
	int32 GetStartTime() const { return StartTime; }
	void SetStartTime(int32 NewStartTime) { StartTime = NewStartTime; }
	bool IsSpectator() const { return bIsSpectator; }
	void SetIsSpectator(bool bNewSpectator) { bIsSpectator = bNewSpectator; }
	bool IsOnlyASpectator() const { return bOnlySpectator; }
	void SetIsOnlyASpectator(bool bNewSpectator) { bOnlySpectator = bNewSpectator; }
	bool IsABot() const { return bIsABot; }
	bool IsInactive() const { return bIsInactive; }
	void SetIsInactive(bool bNewInactive) { bIsInactive = bNewInactive; }
	bool IsFromPreviousLevel() const { return bFromPreviousLevel; }

	const FUniqueNetIdRepl& GetUniqueId() const { return UniqueId; }
	virtual void SetUniqueId(const FUniqueNetIdRepl& NewUniqueId);
	virtual void OnSetUniqueId() {}

	UFUNCTION(BlueprintCallable, Category=PlayerState)
	FString GetPlayerName() const { return GetPlayerNameCustom(); }
	virtual FString GetPlayerNameCustom() const { return PlayerNamePrivate; }
	virtual void SetPlayerName(const FString& S);
	virtual void SetPlayerNameInternal(const FString& S) { PlayerNamePrivate = S; }

	/** Returns the player's pawn, or null. */
	UFUNCTION(BlueprintCallable, Category=PlayerState)
	APawn* GetPawn() const { return PawnPrivate; }
	template<class T> T* GetPawn() const { return Cast<T>(PawnPrivate); }
	void SetPawnPrivate(APawn* InPawn);
	/** Returns the player's controller, which exists only on the server and on the player's own client. */
	UFUNCTION(BlueprintCallable, Category=PlayerState)
	APlayerController* GetPlayerController() const;
	AController* GetOwningController() const;

	UPROPERTY(BlueprintAssignable, Category=PlayerState)
	FOnPlayerStatePawnSet OnPawnSet;

	UPROPERTY(BlueprintReadOnly, Category=PlayerState)
	FString SavedNetworkAddress;

	float ExactPing = 0.f;

	virtual void ClientInitialize(AController* C);
	/** Copies this state's values to PlayerState, the new state of a player who travels or returns. */
	virtual void CopyProperties(APlayerState* PlayerState);
	virtual void OverrideWith(APlayerState* PlayerState);
	void DispatchCopyProperties(APlayerState* PlayerState) { CopyProperties(PlayerState); }
	void DispatchOverrideWith(APlayerState* PlayerState) { OverrideWith(PlayerState); }
	/** Creates a copy that is kept after the controller is destroyed. */
	virtual APlayerState* Duplicate();
	/** Called when the player has left. By default, destroys the state. */
	virtual void OnDeactivated();
	/** Called when the player has returned and taken over this state. */
	virtual void OnReactivated() {}
	virtual void RegisterPlayerWithSession(bool bWasFromInvite) {}
	virtual void UnregisterPlayerWithSession() {}

	virtual void PostInitializeComponents() override;
	virtual void Destroyed() override;
	virtual void Reset() override;
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;

	UFUNCTION()
	virtual void OnRep_Score() {}
	UFUNCTION()
	virtual void OnRep_PlayerName();
	UFUNCTION()
	virtual void OnRep_bIsInactive();
	UFUNCTION()
	virtual void OnRep_PlayerId() {}
	UFUNCTION()
	virtual void OnRep_UniqueId();

private:
	UPROPERTY(ReplicatedUsing=OnRep_Score, Category=PlayerState, BlueprintReadOnly, meta=(AllowPrivateAccess))
	float Score = 0.f;

	UPROPERTY(ReplicatedUsing=OnRep_PlayerId, Category=PlayerState, BlueprintReadOnly, meta=(AllowPrivateAccess))
	int32 PlayerId = 0;

	UPROPERTY(Replicated, Category=PlayerState, BlueprintReadOnly, meta=(AllowPrivateAccess))
	uint8 CompressedPing = 0;

	UPROPERTY(Replicated, Category=PlayerState, BlueprintReadOnly, meta=(AllowPrivateAccess))
	uint8 bIsSpectator : 1;

	UPROPERTY(Replicated)
	uint8 bOnlySpectator : 1;

	UPROPERTY(Replicated, Category=PlayerState, BlueprintReadOnly, meta=(AllowPrivateAccess))
	uint8 bIsABot : 1;

	UPROPERTY(ReplicatedUsing=OnRep_bIsInactive)
	uint8 bIsInactive : 1;

	UPROPERTY(Replicated)
	uint8 bFromPreviousLevel : 1;

	/** The server's game time at which the player joined. */
	UPROPERTY(Replicated)
	int32 StartTime = 0;

	UPROPERTY(ReplicatedUsing=OnRep_UniqueId)
	FUniqueNetIdRepl UniqueId;

	UPROPERTY(BlueprintReadOnly, Category=PlayerState, meta=(AllowPrivateAccess))
	TObjectPtr<APawn> PawnPrivate;

	UPROPERTY(ReplicatedUsing=OnRep_PlayerName)
	FString PlayerNamePrivate;

	UFUNCTION()
	void OnPawnPrivateDestroyed(AActor* InActor);
};
