#pragma once

#include "Replication/KRStaticReplicatedActor.h"
#include "Save/KRSaveInterface.h"
#include "KRFoliageRemoval.generated.h"

/** A removed foliage instance of an old save. */
USTRUCT()
struct FRemovedInstance
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	FTransform Transform;
};

USTRUCT()
struct FRemovedInstanceArray
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	TArray<FRemovedInstance> Items;
};

/** The actor in which old saves kept the removals of one foliage type. Once it is loaded, it hands them to AKRFoliageRemovalSubsystem and is gone. */
UCLASS()
class TESSELLARIS_API AKRFoliageRemoval : public AKRStaticReplicatedActor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool ShouldSave_Implementation() const override { return false; }

private:
	UPROPERTY( SaveGame )
	FRemovedInstanceArray mRemovedInstances;

	/** The world locations of the removed instances. */
	UPROPERTY( SaveGame )
	TSet<FVector> mRemovalLocations;

	/** Not used any more. */
	UPROPERTY( SaveGame )
	FName mLevelName;

	/** The object name of the foliage type. */
	UPROPERTY( SaveGame, EditAnywhere, Category = "Foliage" )
	FName mFoliageTypeName;

	/** Not used any more. */
	UPROPERTY( SaveGame )
	FBox mLevelBounds = FBox( ForceInit );
};
