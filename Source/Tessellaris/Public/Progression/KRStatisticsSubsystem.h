#pragma once

#include "KRSubsystem.h"
#include "KRStatisticsSubsystem.generated.h"

/** Counts what the players have done. On the server only. */
UCLASS()
class TESSELLARIS_API AKRStatisticsSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRStatisticsSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRStatisticsSubsystem* Get( const UObject* worldContext );
};
