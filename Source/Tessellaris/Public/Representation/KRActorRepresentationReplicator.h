#pragma once

#include "Math/UnrealMathUtility.h"
#include "Misc/Guid.h"
#include "UObject/Class.h"
#include "UObject/CoreNet.h"
#include "KRActorRepresentationReplicator.generated.h"

class AKRActorRepresentationManager;
class UKRActorRepresentation;

/** What one connection has received of the server's representations, and what it still needs. The writer changes it in place. */
class TESSELLARIS_API FKRActorRepresentationReplicatorDeltaState final : public INetDeltaBaseState
{
public:
	bool IsStateEqual( INetDeltaBaseState* otherState ) override;

	/** Returns how many moving representations the current cycle has not visited yet. Removals can put the cursor beyond the end, which gives 0. */
	int32 GetNumPositionsLeft() const { return FMath::Max( MovingIdentifiers.Num() - PositionCursor, 0 ); }

	/** The manager's list version at the last rebuild of the pending lists. */
	uint64 ListVersion = 0;
	/** How many deltas have been written. */
	int32 NumDeltas = 0;
	/** The representations that have been written whole, each with the number of the delta that was the first to hold it. */
	TMap<FGuid, int32> KnownRepresentations;
	/** The new and changed representations that wait to be written whole. */
	TArray<FGuid> PendingUpdates;
	/** The entries of PendingUpdates, for looking them up. */
	TSet<FGuid> PendingUpdateSet;
	TArray<FGuid> PendingRemovals;
	/** The replication version at which each representation was last queued. */
	TMap<FGuid, uint64> SentVersions;
	/** The known representations that are not static, in the order in which they were first written. */
	TArray<FGuid> MovingIdentifiers;
	/** The manager's moving update counter at the start of the current cycle of position updates. */
	uint64 MovingUpdateCounter = 0;
	/** How many positions the current cycle has written. */
	int32 PositionCursor = 0;
	/** The index at which the current cycle started. It is random, so that no representation starves when the cycles are cut short. */
	int32 PositionStart = 0;
};

/**
 * Replicates the representations of the AKRActorRepresentationManager that it is a property of. It has no data of its own.
 *
 * A delta has three blocks. Each starts with a 32-bit count, which a console variable limits:
 * - Removals: an identifier for each.
 * - Representations: the identifier, the class and all replicated properties, those of the most derived class first. A zero identifier stands alone.
 * - Positions: one bit, and if it is set, the identifier, the location and the rotation.
 *
 * Nothing is ever written twice, so the engine must deliver every delta, in order.
 */
USTRUCT()
struct TESSELLARIS_API FKRActorRepresentationReplicator
{
	GENERATED_BODY()

	/** The most elements that a client accepts for an array property of a representation. */
	static constexpr int32 MaxArrayNum = 1000;

	/** Returns false if there was nothing to write, or if the read failed. What a failed read had applied before stays applied. */
	bool NetDeltaSerialize( FNetDeltaSerializeInfo& info );

private:
	using FState = FKRActorRepresentationReplicatorDeltaState;

	static bool NetDeltaSerialize_Write( FNetDeltaSerializeInfo& info, const AKRActorRepresentationManager& manager );
	static void QueueChangedRepresentations( FState& state, const AKRActorRepresentationManager& manager );
	static void QueueRemovedRepresentations( FState& state, const AKRActorRepresentationManager& manager );
	static void WriteRemovals( FBitWriter& writer, FState& state );
	/** Returns the identifiers of the representations that were written. */
	static TSet<FGuid> WriteRepresentations( const FNetDeltaSerializeInfo& info, FState& state, const AKRActorRepresentationManager& manager );
	static void WritePositions( FBitWriter& writer, FState& state, const AKRActorRepresentationManager& manager, const TSet<FGuid>& writtenWhole );
	static void NetSerializeProperty_Write( const FNetDeltaSerializeInfo& info, FProperty* property, void* value );

	// The reading functions set the reader's error when they fail.
	static bool NetDeltaSerialize_Read( const FNetDeltaSerializeInfo& info, AKRActorRepresentationManager& manager );
	static void ReadRemoval( FBitReader& reader, AKRActorRepresentationManager& manager );
	static void ReadRepresentation( const FNetDeltaSerializeInfo& info, AKRActorRepresentationManager& manager );
	static void ReadPosition( FBitReader& reader, const AKRActorRepresentationManager& manager );
	/** Reads one value. The path lists the properties around it, innermost first. */
	static void NetSerializeProperty_Read(
		const FNetDeltaSerializeInfo& info, FProperty* property, void* value, TArray<FProperty*>& path, UKRActorRepresentation& representation );
};

template<> struct TStructOpsTypeTraits<FKRActorRepresentationReplicator> : public TStructOpsTypeTraitsBase2<FKRActorRepresentationReplicator>
{
	enum
	{
		WithNetDeltaSerializer = true
	};
};
