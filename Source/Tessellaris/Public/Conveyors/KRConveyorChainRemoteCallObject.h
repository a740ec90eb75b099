#pragma once

#include "Conveyors/KRConveyorChainTypes.h"
#include "Conveyors/KRConveyorItemRanges.h"
#include "KRRemoteCallObject.h"
#include "Misc/Optional.h"
#include "KRConveyorChainRemoteCallObject.generated.h"

class AKRConveyorChainActor;
class AKRConveyorChainSubsystem;
class APlayerController;
class FNetBitWriter;
class UKRConveyorChainRemoteCallObject;
class UNetConnection;
class UPackageMap;

/**
 * Asks for the segments of chains, or answers with them.
 *
 * The segments themselves are not stored in the struct. Writing a response takes them from the chains, and reading it gives them to the chains.
 * A response does not read on the server.
 */
USTRUCT()
struct TESSELLARIS_API FConveyorChainSegmentRPCData
{
	GENERATED_BODY()

	bool NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success );

	UPROPERTY()
	TArray<TObjectPtr<AKRConveyorChainActor>> ChainActors;

	UPROPERTY()
	TObjectPtr<UKRConveyorChainRemoteCallObject> ChainRCO;

	UPROPERTY()
	bool IsServerResponse = false;
};

template<> struct TStructOpsTypeTraits<FConveyorChainSegmentRPCData> : public TStructOpsTypeTraitsBase2<FConveyorChainSegmentRPCData>
{
	enum
	{
		WithNetSerializer = true
	};
};

/** Asks for the complete item state of chains, or answers with it, in the same way. Writing a response also starts the deltas of those chains. */
USTRUCT()
struct TESSELLARIS_API FConveyorChainItemRPCData
{
	GENERATED_BODY()

	bool NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success );

	UPROPERTY()
	TArray<TObjectPtr<AKRConveyorChainActor>> ChainActors;

	UPROPERTY()
	TObjectPtr<UKRConveyorChainRemoteCallObject> ChainRCO;

	UPROPERTY()
	TObjectPtr<AKRConveyorChainSubsystem> ChainSubsystem;

	UPROPERTY()
	TObjectPtr<APlayerController> PlayerController;

	UPROPERTY()
	bool IsServerResponse = false;
};

template<> struct TStructOpsTypeTraits<FConveyorChainItemRPCData> : public TStructOpsTypeTraitsBase2<FConveyorChainItemRPCData>
{
	enum
	{
		WithNetSerializer = true
	};
};

/**
 * Carries a client's requests for the segments and the items of conveyor chains, and the server's responses.
 *
 * One request of each kind is under way at a time. A response ends at about MaxResponseBits, even in the middle of a chain. The client then asks again
 * for the chains that it is still owed, with the cut one first, and both sides remember how far they have come with that chain.
 */
UCLASS()
class TESSELLARIS_API UKRConveyorChainRemoteCallObject : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	using FChainList = TArray<TObjectPtr<AKRConveyorChainActor>>;

	static constexpr int64 MaxResponseBits = 512000;

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Ask the server about the chains until it has answered for all that still exist. Call them on a client, while no such request is under way. */
	void RequestSegments( FChainList chains );
	void RequestItems( FChainList chains );
	bool HasPendingSegmentRequest() const { return HasPendingSegmentClientRequest; }
	bool HasPendingItemRequest() const { return HasPendingItemClientRequest; }

	/**
	 * The server takes only the list of chains from a request, and answers only for chains that it replicates to this player. It answers one request
	 * of each kind in a frame; of those that follow in that frame, only the last is answered, in the next one.
	 */
	UFUNCTION( Server, Reliable )
	void Server_RequestChainSegmentData( FConveyorChainSegmentRPCData segmentData );
	UFUNCTION( Server, Reliable )
	void Server_RequestChainItemUpdate( FConveyorChainItemRPCData chainData );

	/** These run after the response has been read and applied, and ask for what is still owed. */
	UFUNCTION( Client, Reliable )
	void Client_RespondChainSegmentData( FConveyorChainSegmentRPCData segmentData );
	UFUNCTION( Client, Reliable )
	void Client_RespondChainItemUpdate( FConveyorChainItemRPCData chainData );

private:
	friend FConveyorChainSegmentRPCData;
	friend FConveyorChainItemRPCData;

	/** On the server, limits the responses of one kind. A request of a few bytes can cost a full response, so a flood of them must not be answered. */
	struct FResponseLimit
	{
		bool HasRespondedThisFrame = false;
		/** The chains of the request that waits for the next frame, if there is one. */
		TOptional<TSet<TWeakObjectPtr<AKRConveyorChainActor>>> DeferredRequest;
	};
	using FRespondFunction = void ( UKRConveyorChainRemoteCallObject::* )( FChainList );

	void RespondOrDefer( FResponseLimit& limit, FRespondFunction respond, const FChainList& requestedChains );
	void RespondWithSegments( FChainList chains );
	void RespondWithItems( FChainList chains );

	UNetConnection* GetOwnerConnection() const;
	/** Returns the requested chains that have an open channel to this player, each of them once. */
	FChainList FilterRequestedChains( const FChainList& chains ) const;

	// The Write functions for one chain return false if it had to be cut. The Read functions set the archive's error flag if the data is damaged.

	void WriteSegmentResponse( FNetBitWriter& writer, const FChainList& chains );
	bool WriteSegmentsOfChain( FNetBitWriter& writer, AKRConveyorChainActor& chain );
	void ReadSegmentResponse( FArchive& ar, UPackageMap& map );
	void ReadSegmentsOfChain( FArchive& ar, UPackageMap& map );
	void ResetPendingSegments();

	void WriteItemResponse( FNetBitWriter& writer, const FChainList& chains, const AKRConveyorChainSubsystem& subsystem );
	bool WriteItemsOfChain( FNetBitWriter& writer, AKRConveyorChainActor& chain, const AKRConveyorChainSubsystem& subsystem );
	void WriteItemRanges( FNetBitWriter& writer, const AKRConveyorChainSubsystem& subsystem );
	void ReadItemResponse( FArchive& ar, UPackageMap& map, AKRConveyorChainSubsystem& subsystem );
	void ReadItemsOfChain( FArchive& ar, UPackageMap& map, const AKRConveyorChainSubsystem& subsystem );
	/** Appends the runs of one message to the pending ones. Returns whether all runs of the chain are there. */
	bool ReadItemRanges( FArchive& ar, int32 numSlots, const AKRConveyorChainSubsystem& subsystem );
	void ResetPendingItems();

	/** Only gives the object a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRConveyorChainRemoteCallObject = false;

	/** The chain whose segments have been sent or received in part. */
	TWeakObjectPtr<AKRConveyorChainActor> PendingSegmentChainActor;
	/** On the server, the first segment of that chain that has not been sent. */
	int32 PendingSegmentIndex = INDEX_NONE;
	/** On a client, the segments received so far. The chain gets them when they are complete. */
	TArray<FConveyorChainSplineSegment> PendingSegments;

	/** The chain whose item state has been sent or received in part. */
	TWeakObjectPtr<AKRConveyorChainActor> PendingItemChainActor;
	/** The server keeps all runs as they were at the first message; a client keeps those received so far. */
	TArray<FConveyorItemDescRange> PendingDescRanges;
	TArray<FConveyorItemSpacingRange> PendingSpacingRanges;
	/** On the server, how many runs have been sent. */
	int32 PendingDescSendIndex = 0;
	int32 PendingSpacingSendIndex = 0;
	/** On the server, the current indices of the chain's delta rings at the first message. */
	int32 PendingRemovalIndex = INDEX_NONE;
	int32 PendingAdditionIndex = INDEX_NONE;

	FResponseLimit SegmentResponseLimit;
	FResponseLimit ItemResponseLimit;

	/** On a client, the chains for which the server still owes an answer, in the order in which they were asked for. */
	TSet<TWeakObjectPtr<AKRConveyorChainActor>> RequestedSegmentChainActors;
	TSet<TWeakObjectPtr<AKRConveyorChainActor>> RequestedItemChainActors;
	bool HasPendingSegmentClientRequest = false;
	bool HasPendingItemClientRequest = false;
};
