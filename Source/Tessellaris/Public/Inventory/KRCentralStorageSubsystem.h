#pragma once

#include "KRSubsystem.h"
#include "KRCentralStorageSubsystem.generated.h"

/** Holds the items that are stored for all players together. */
UCLASS()
class TESSELLARIS_API AKRCentralStorageSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRCentralStorageSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRCentralStorageSubsystem* Get( const UObject* worldContext );
};
