#pragma once

#include "KRSubsystem.h"
#include "KRConveyorChainSubsystem.generated.h"

/** Keeps the chains of conveyors, each of which moves its items as one. */
UCLASS()
class TESSELLARIS_API AKRConveyorChainSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRConveyorChainSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRConveyorChainSubsystem* Get( const UObject* worldContext );

	/** Moves the server's factory clock on by one sub-step. */
	void AdvanceServerFactoryTickTime( float deltaTime ) { mServerFactoryTickTime += deltaTime; }

private:
	// TODO(Conveyors): the clock adds up in double precision and replicates.
	float mServerFactoryTickTime = 0.f;
};
