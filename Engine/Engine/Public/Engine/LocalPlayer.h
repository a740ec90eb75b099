#pragma once

#include "Engine/Player.h"
#include "Engine/EngineTypes.h"
#include "GameFramework/OnlineReplStructs.h"
#include "HAL/PlatformMisc.h"
#include "Subsystems/LocalPlayerSubsystem.h"
#include "Subsystems/SubsystemCollection.h"
#include "LocalPlayer.generated.h"

class FSlateUser;
class UGameInstance;
class UGameViewportClient;

/** A player on this machine. It persists across map changes. */
UCLASS(Within=Engine, config=Engine, transient)
class ENGINE_API ULocalPlayer : public UPlayer
{
	GENERATED_BODY()

public:
	ULocalPlayer();

	UPROPERTY()
	TObjectPtr<UGameViewportClient> ViewportClient;

	/** The class of the controller that a player has while he waits for a level. Here no player gets such a controller. */
	UPROPERTY()
	TSubclassOf<APlayerController> PendingLevelPlayerControllerClass;

	UPROPERTY(config)
	TEnumAsByte<EAspectRatioAxisConstraint> AspectRatioAxisConstraint = AspectRatio_MaintainXFOV;

	/** The view point of the last frame. */
	FVector LastViewLocation = FVector::ZeroVector;

	virtual void PlayerAdded(UGameViewportClient* InViewportClient, FPlatformUserId InUserId);
	virtual void PlayerRemoved();
	virtual bool SpawnPlayActor(const FString& URL, FString& OutError, UWorld* InWorld);
	virtual UWorld* GetWorld() const override;
	/** The window gets a command before the player's objects do. */
	virtual bool Exec(UWorld* InWorld, const TCHAR* Cmd, FOutputDevice& Ar) override;
	/** Returns the pointer and focus of this player; null without a user interface. */
	TSharedPtr<const FSlateUser> GetSlateUser() const;
	UGameInstance* GetGameInstance() const { return OwningGameInstance; }
	void SetGameInstance(UGameInstance* InGameInstance) { OwningGameInstance = InGameInstance; }
	int32 GetControllerId() const { return ControllerId; }
	FPlatformUserId GetPlatformUserId() const { return FPlatformMisc::GetPlatformUserForUserIndex(ControllerId); }
	int32 GetLocalPlayerIndex() const;
	bool IsPrimaryPlayer() const;
	virtual FString GetNickname() const { return FString(); }
	virtual FString GetGameLoginOptions() const { return FString(); }
	FUniqueNetIdRepl GetPreferredUniqueNetId() const { return CachedUniqueNetId; }
	FUniqueNetIdRepl GetCachedUniqueNetId() const { return CachedUniqueNetId; }
	void SetCachedUniqueNetId(const FUniqueNetIdRepl& NewUniqueNetId) { CachedUniqueNetId = NewUniqueNetId; }
	virtual void SwitchController(APlayerController* PC) override;
	/** Called when the player has got the controller with which he plays. */
	virtual void ReceivedPlayerController(APlayerController* NewController) { PlayerController = NewController; }
	/** Called before the player's world ends. */
	virtual void CleanupViewState(FStringView MidParentPath = {}) {}

	template<class T> T* GetSubsystem() const { return SubsystemCollection.GetSubsystem<T>(T::StaticClass()); }
	template<class T> static T* GetSubsystem(const ULocalPlayer* LocalPlayer) { return LocalPlayer ? LocalPlayer->GetSubsystem<T>() : nullptr; }

private:
	FObjectSubsystemCollection<ULocalPlayerSubsystem> SubsystemCollection;
	FUniqueNetIdRepl CachedUniqueNetId;
	int32 ControllerId = 0;

	UPROPERTY(Transient)
	TObjectPtr<UGameInstance> OwningGameInstance;
};
