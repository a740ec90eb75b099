#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineBaseTypes.h"
#include "Stats/Stats.h"

enum class ETickableTickType : uint8
{
	Conditional, // calls IsTickable in each frame to decide
	Always,
	Never,
	NewObject,
};

/** The base of objects other than actors that tick in every frame of their world, after the actors and the timers. */
class ENGINE_API FTickableGameObject
{
public:
	FTickableGameObject();
	virtual ~FTickableGameObject();
	FTickableGameObject(const FTickableGameObject&) = delete;
	FTickableGameObject& operator=(const FTickableGameObject&) = delete;

	virtual void Tick(float DeltaTime) = 0;
	virtual TStatId GetStatId() const = 0;
	virtual ETickableTickType GetTickableTickType() const { return ETickableTickType::Conditional; }
	virtual bool IsTickable() const { return true; }
	virtual bool IsTickableWhenPaused() const { return false; }
	virtual bool IsTickableInEditor() const { return false; }
	virtual bool IsAllowedToTick() const { return true; }
	/** Returns the world that ticks this object; null if the engine ticks it. */
	virtual UWorld* GetTickableGameObjectWorld() const { return nullptr; }

	static void TickObjects(UWorld* World, ELevelTick TickType, bool bIsPaused, float DeltaSeconds);

private:
	ETickableTickType TickType = ETickableTickType::NewObject;
};
