#pragma once

#include "KRSubsystem.h"
#include "KRUnlockSubsystem.generated.h"

/** Remembers what the session has unlocked. */
UCLASS()
class TESSELLARIS_API AKRUnlockSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRUnlockSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRUnlockSubsystem* Get( const UObject* worldContext );

	/** Initialises the subsystem. Called once, when the schematic manager exists. */
	void Init();
};
