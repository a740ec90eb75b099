#pragma once

#include "GameFramework/Info.h"
#include "KRFoliageRemovalSubsystem.generated.h"

/** Remembers which plants were removed, and removes them again. */
UCLASS()
class TESSELLARIS_API AKRFoliageRemovalSubsystem : public AInfo
{
	GENERATED_BODY()

public:
	static AKRFoliageRemovalSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRFoliageRemovalSubsystem* Get( const UObject* worldContext );

	/** Called when the world begins play. Does nothing, since there is nothing to prepare. */
	void Init() {}
};
