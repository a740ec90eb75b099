#pragma once

#include "GameFramework/Volume.h"
#include "KRVolumeMapArea.generated.h"

class AKRGameState;
class UKRMapArea;

/** A named region of the map. It counts as visited when a player moves into it. A player who appears inside does not count. */
UCLASS()
class TESSELLARIS_API AKRVolumeMapArea : public AVolume
{
	GENERATED_BODY()

public:
	void BeginPlay() override;

	UFUNCTION( BlueprintPure, Category = "Map Area" )
	TSubclassOf<UKRMapArea> GetMapArea() const { return mMapArea; }

protected:
	UFUNCTION()
	virtual void OnPrimitiveComponentEntered( UPrimitiveComponent* overlappedComp, AActor* other, UPrimitiveComponent* otherComp, int32 otherBodyIndex,
		bool fromSweep, const FHitResult& sweepResult );
	void OnPawnEntered( APawn* pawn, const FHitResult& hit );

	/** Without an area, nothing happens. */
	UPROPERTY( EditAnywhere, Category = "Map Area" )
	TSubclassOf<UKRMapArea> mMapArea;

private:
	/** Null on clients. */
	TWeakObjectPtr<AKRGameState> mCachedGameState;
};
