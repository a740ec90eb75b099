#pragma once

#include "CoreMinimal.h"
#include "Math/Range.h"
#include "UObject/Class.h"
#include "KRFoliageRemovalTypes.generated.h"

class UFoliageType;

/** Names one foliage instance. Unlike the instance's index, it stays valid across streaming, saves and machines. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FFoliageInstanceStableId
{
	GENERATED_BODY()

	/** Returns whether the ID can name an instance at all. The instance may be gone. */
	bool IsValid() const { return InstanceHash != 0 && FoliageType; }

	/** The hash of the instance's location; 0 means no instance. */
	UPROPERTY()
	uint32 InstanceHash = 0;

	UPROPERTY()
	TObjectPtr<const UFoliageType> FoliageType;

	/** The grid cell of the instance's foliage actor. */
	UPROPERTY()
	FIntVector FoliageCell = FIntVector::ZeroValue;
};

/** The removed instances of one kind of foliage in one grid cell. */
USTRUCT()
struct TESSELLARIS_API FFoliageRemovalSaveDataForFoliageType
{
	GENERATED_BODY()

	/** Adds a location in a bucket of its own. Returns false if its hash is there already. */
	bool AddRemovedLocation( const FVector& location ) { return AddRemovedLocations( MakeArrayView( &location, 1 ) ); }
	/** Adds those locations whose hashes are new, in one bucket. Returns whether there were any. */
	bool AddRemovedLocations( TConstArrayView<FVector> locations );

	/** Makes one bucket of all locations. */
	void MergeBuckets();
	/** Called after the structure was saved or loaded. */
	void PostSerialize( const FArchive& ar );

	/** The world locations of the instances, in the order in which they were removed. */
	UPROPERTY( SaveGame )
	TArray<FVector> RemovedLocations;

	/** The hashes of RemovedLocations. */
	UPROPERTY( SaveGame )
	TSet<uint32> RemovedLocationLookup;

	/** A range of indices of RemovedLocations for each call that added some, up to one past the last. After a load there is one bucket. */
	TArray<FInt32Range> RemovalBuckets;
};

template<> struct TStructOpsTypeTraits<FFoliageRemovalSaveDataForFoliageType> : public TStructOpsTypeTraitsBase2<FFoliageRemovalSaveDataForFoliageType>
{
	enum
	{
		WithPostSerialize = true
	};
};

/** The removed foliage of one grid cell. */
USTRUCT()
struct TESSELLARIS_API FFoliageRemovalSaveDataPerCell
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	TMap<TObjectPtr<UFoliageType>, FFoliageRemovalSaveDataForFoliageType> SaveDataMap;
};

/** The removed foliage of one grid cell whose types are known only by their object names. */
USTRUCT()
struct TESSELLARIS_API FFoliageRemovalUnresolvedSaveDataPerCell
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	TMap<FName, FFoliageRemovalSaveDataForFoliageType> SaveDataMap;
};
