#pragma once

#include "KRSubsystem.h"
#include "KRTimeSubsystem.generated.h"

/** Keeps the world's time of day. */
UCLASS()
class TESSELLARIS_API AKRTimeOfDaySubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRTimeOfDaySubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRTimeOfDaySubsystem* Get( const UObject* worldContext );

	void BeginPlay() override;

	/** Replicates the time to the clients now instead of at the next regular update. */
	void ForceReplicateTimeToClients() { ForceNetUpdate(); }
};
