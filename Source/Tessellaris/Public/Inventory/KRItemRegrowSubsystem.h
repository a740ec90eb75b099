#pragma once

#include "KRSubsystem.h"
#include "KRItemRegrowSubsystem.generated.h"

/** Lets picked items grow again. On the server only. */
UCLASS()
class TESSELLARIS_API AKRItemRegrowSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRItemRegrowSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRItemRegrowSubsystem* Get( const UObject* worldContext );
};
