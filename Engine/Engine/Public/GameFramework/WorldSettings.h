#pragma once

#include "GameFramework/Info.h"
#include "Templates/SubclassOf.h"
#include "WorldSettings.generated.h"

class AGameModeBase;
class AGameNetworkManager;
class APhysicsVolume;
class APlayerState;
class UWorldPartition;

/** The settings of a map. It is the first actor of every level. */
UCLASS(config=Game, hidecategories=(Actor, Advanced, Display, Events, Object, Attachment, Info, Input, Blueprint, Layers, Tags, Replication), showcategories=(Rendering), notplaceable)
class ENGINE_API AWorldSettings : public AInfo
{
	GENERATED_BODY()

public:
	AWorldSettings(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=GameMode, meta=(DisplayName="GameMode Override"))
	TSubclassOf<AGameModeBase> DefaultGameMode;

	/** Actors below this height count as having fallen out of the world. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=World, meta=(editcondition="bEnableWorldBoundsChecks"))
	float KillZ;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=World)
	TSubclassOf<UDamageType> KillZDamageType;

	UPROPERTY(EditAnywhere, Category=World, AdvancedDisplay)
	uint8 bEnableWorldBoundsChecks : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Physics)
	uint8 bWorldGravitySet : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Physics)
	uint8 bGlobalGravitySet : 1;

	UPROPERTY(Transient, ReplicatedUsing=OnRep_WorldGravityZ)
	float WorldGravityZ;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Physics, meta=(editcondition="bGlobalGravitySet"))
	float GlobalGravityZ;

	UPROPERTY(EditAnywhere, NoClear, BlueprintReadOnly, Category=Physics, AdvancedDisplay)
	TSubclassOf<APhysicsVolume> DefaultPhysicsVolumeClass;

	UPROPERTY(EditAnywhere, Category=World, AdvancedDisplay)
	float WorldToMeters;

	UPROPERTY(Transient, BlueprintReadOnly, Replicated, Category=WorldSettings)
	float TimeDilation;

	UPROPERTY(Transient, Replicated)
	float CinematicTimeDilation;

	UPROPERTY(Config)
	float MinGlobalTimeDilation;

	UPROPERTY(Config)
	float MaxGlobalTimeDilation;

	/** The limits, in seconds, to which FixupDeltaSeconds clamps the time of a frame. */
	UPROPERTY(Config)
	float MinUndilatedFrameTime;

	UPROPERTY(Config)
	float MaxUndilatedFrameTime;

	UPROPERTY()
	uint8 bHighPriorityLoading : 1;

	virtual float GetGravityZ() const;
	UFUNCTION()
	virtual void OnRep_WorldGravityZ() {}
	virtual float GetEffectiveTimeDilation() const { return TimeDilation * CinematicTimeDilation; }
	virtual float SetTimeDilation(float NewTimeDilation);
	/** Clamps a frame's time between MinUndilatedFrameTime and, if that is positive, MaxUndilatedFrameTime. */
	virtual float FixupDeltaSeconds(float DeltaSeconds, float RealDeltaSeconds);

	/** Returns the state of the player who paused the game, or null. */
	APlayerState* GetPauserPlayerState() const { return PauserPlayerState; }
	virtual void SetPauserPlayerState(APlayerState* PlayerState) { PauserPlayerState = PlayerState; }

	UWorldPartition* GetWorldPartition() const { return WorldPartition; }
	void SetWorldPartition(UWorldPartition* InWorldPartition) { WorldPartition = InWorldPartition; }
	bool IsPartitionedWorld() const { return WorldPartition != nullptr; }

	/** Begins play for all actors of the world. */
	virtual void NotifyBeginPlay();
	virtual void NotifyMatchStarted();

	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;

protected:
	UPROPERTY(Transient, Replicated)
	TObjectPtr<APlayerState> PauserPlayerState;

	UPROPERTY(Instanced)
	TObjectPtr<UWorldPartition> WorldPartition;
};
