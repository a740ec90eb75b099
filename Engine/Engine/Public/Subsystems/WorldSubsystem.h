#pragma once

#include "Engine/EngineBaseTypes.h"
#include "Subsystems/Subsystem.h"
#include "Tickable.h"
#include "WorldSubsystem.generated.h"

class UWorld;

/** A subsystem of one world. */
UCLASS(Abstract)
class ENGINE_API UWorldSubsystem : public USubsystem
{
	GENERATED_BODY()

public:
	virtual UWorld* GetWorld() const override final;

	/** Called when all subsystems of the world have been initialised. */
	virtual void PostInitialize() {}
	/** Called when the world is about to begin play. */
	virtual void OnWorldBeginPlay(UWorld& InWorld) {}
	virtual void OnWorldEndPlay(UWorld& InWorld) {}
	virtual void OnWorldComponentsUpdated(UWorld& InWorld) {}
	virtual void UpdateStreamingState() {}

	virtual bool ShouldCreateSubsystem(UObject* Outer) const override;

protected:
	/** Returns whether the subsystem is created in worlds of this type. By default, it is created in game worlds. */
	virtual bool DoesSupportWorldType(const EWorldType::Type WorldType) const;
};

/** A world subsystem that ticks every frame once it is initialised. */
UCLASS(Abstract)
class ENGINE_API UTickableWorldSubsystem : public UWorldSubsystem, public FTickableGameObject
{
	GENERATED_BODY()

public:
	virtual ETickableTickType GetTickableTickType() const override;
	virtual bool IsAllowedToTick() const override final { return bInitialized; }
	virtual void Tick(float DeltaTime) override {}
	virtual TStatId GetStatId() const override PURE_VIRTUAL(UTickableWorldSubsystem::GetStatId, return TStatId(););
	virtual UWorld* GetTickableGameObjectWorld() const override { return GetWorld(); }

	virtual void Initialize(FSubsystemCollectionBase& Collection) override;
	virtual void Deinitialize() override;
	bool IsInitialized() const { return bInitialized; }

private:
	bool bInitialized = false;
};
