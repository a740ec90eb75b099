#pragma once

#include "Delegates/Delegate.h"
#include "Math/IntVector.h"
#include "Net/Serialization/FastArraySerializer.h"
#include "UObject/Object.h"
#include "UObject/StructOpsTypeTraits.h"
#include "KRFoliageRemovalBundle.generated.h"

class UFoliageType;

/** The location hash of one removed foliage instance. */
USTRUCT()
struct FFoliageLocationHash : public FFastArraySerializerItem
{
	GENERATED_BODY()

	UPROPERTY()
	uint32 Hash = 0;
};

DECLARE_DELEGATE_TwoParams( FKROnFoliageHashesAdded, TConstArrayView<int32> /*addedIndices*/, int32 /*finalCount*/ );

USTRUCT()
struct TESSELLARIS_API FFoliageRemovalHashArray : public FFastArraySerializer
{
	GENERATED_BODY()

	bool NetDeltaSerialize( FNetDeltaSerializeInfo& deltaParms );
	void PostReplicatedAdd( const TArrayView<int32>& addedIndices, int32 finalSize ) { OnHashesAdded.ExecuteIfBound( addedIndices, finalSize ); }

	UPROPERTY()
	TArray<FFoliageLocationHash> Items;

	/** Executed on a client when hashes have arrived. */
	FKROnFoliageHashesAdded OnHashesAdded;
};

template<> struct TStructOpsTypeTraits<FFoliageRemovalHashArray> : public TStructOpsTypeTraitsBase2<FFoliageRemovalHashArray>
{
	enum
	{
		WithNetDeltaSerializer = true
	};
};

/** Carries removals of one foliage type in one cell to one player. It is filled before it first replicates, and never changes afterwards. */
UCLASS()
class TESSELLARIS_API UKRFoliageRemovalBundle : public UObject
{
	GENERATED_BODY()

public:
	void PostInitProperties() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	bool IsSupportedForNetworking() const override { return true; }

	/** Called on a client, where the other properties have arrived before the hashes. Removes the instances, and confirms a bundle that is complete. */
	void OnHashesReceived( TConstArrayView<int32> addedIndices, int32 finalCount );

	UPROPERTY( Replicated )
	FFoliageRemovalHashArray ReplicationBuffer;

	UPROPERTY( Replicated )
	TObjectPtr<const UFoliageType> FoliageType;

	UPROPERTY( Replicated )
	FIntVector FoliageCell = FIntVector::ZeroValue;

	/** The number of hashes on the server. */
	UPROPERTY( Replicated )
	int32 NumHashes = -1;
};
