#pragma once

#include "KRSubsystem.h"
#include "KRTimeSubsystem.generated.h"

/** Tells the time of the world's day. */
UCLASS()
class TESSELLARIS_API AKRTimeOfDaySubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRTimeOfDaySubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRTimeOfDaySubsystem* Get( const UObject* worldContext );

	void BeginPlay() override;

	/** Tells the clients the time now, not when its turn comes. */
	void ForceReplicateTimeToClients() { ForceNetUpdate(); }
};
