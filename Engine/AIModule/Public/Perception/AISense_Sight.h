#pragma once

#include "Perception/AISense.h"
#include "AISense_Sight.generated.h"

class APawn;

/**
 * Sees pawns in a cone in front of the listener's eyes, unless something blocks the line between them. Each
 * frame only checks some of the pairs of listener and pawn, so it takes several frames to check all of them.
 */
UCLASS(ClassGroup=AI, config=Engine)
class AIMODULE_API UAISense_Sight : public UAISense
{
	GENERATED_BODY()

public:
	/** The most traces in one frame. */
	UPROPERTY(EditDefaultsOnly, Category="AI Perception", config)
	int32 MaxTracesPerTick = 32;

	virtual void Update(UAIPerceptionSystem& System, float DeltaSeconds) override;
	virtual void PostInitProperties() override;
	virtual void BeginDestroy() override;

private:
	void AddPawns(const TArray<TObjectPtr<AActor>>& Actors);

	/** All pawns of the world, in the order in which they were added. */
	TArray<TWeakObjectPtr<APawn>> Pawns;
	FDelegateHandle ActorSpawnedHandle;
	FDelegateHandle LevelAddedHandle;
	/** The number of the pair with which the next frame starts. */
	int32 NextPair = 0;
};
