#pragma once

#include "Subsystems/WorldSubsystem.h"
#include "KRSignificanceServerManager.generated.h"

/** Updates the significance manager of a server's world at a fixed period, with the players' pawns as viewpoints. */
UCLASS()
class TESSELLARIS_API UKRSignificanceServerManager : public UTickableWorldSubsystem
{
	GENERATED_BODY()

public:
	void Initialize( FSubsystemCollectionBase& collection ) override;
	void Tick( float deltaTime ) override;
	ETickableTickType GetTickableTickType() const override;
	TStatId GetStatId() const override { RETURN_QUICK_DECLARE_CYCLE_STAT( UKRSignificanceServerManager, STATGROUP_Tickables ); }

private:
	float mTimeSinceUpdate = 0.f;

	/** The seconds between two updates. It is read from SigMan.server.tickrate when the world is created. */
	float mTickRate = 0.f;
};
