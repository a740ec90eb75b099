#pragma once

#include "GameFramework/Actor.h"
#include "KRTrainScheduler.generated.h"

class AKRTrain;

/** Sends the trains that drive by themselves from stop to stop. */
UCLASS()
class TESSELLARIS_API AKRTrainScheduler : public AActor
{
	GENERATED_BODY()

public:
	// TODO(Railroad): reserving the signal blocks on the paths of the trains.

	/** Called on the server when a train begins play, and when it ends play. */
	void AddTrain( AKRTrain* train ) {}
	void RemoveTrain( AKRTrain* train ) {}
	/** Called in each frame, before the trains move. */
	void TickScheduler() {}
};
