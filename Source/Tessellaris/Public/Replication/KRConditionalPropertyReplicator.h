#pragma once

#include "Containers/BitArray.h"
#include "Containers/Map.h"
#include "Templates/Function.h"
#include "Templates/SharedPointer.h"
#include "UObject/CoreNet.h"
#include "UObject/ScriptInterface.h"
#include "UObject/UnrealType.h"

#include <atomic>

#include "KRConditionalPropertyReplicator.generated.h"

class FReferenceCollector;
class IKRConditionalReplicationInterface;

/** How a conditional property is serialized. */
enum class EKRCondPropertyKind : int32
{
	Raw, // As its raw bytes.
	NetSerializeItem, // By the property's own NetSerializeItem.
	Struct, // Member by member.
	DeltaStruct, // By the struct's delta serializer, which tracks what each connection has received.
	CustomDelta, // By a delta serializer that the owning class supplies.
	RawArray, // As a count followed by the raw bytes of all elements.
	ElementArray, // As a count followed by each element in turn.
};

/** Describes one conditionally replicated property. The owning class supplies the first three members; the others are derived from them. */
struct TESSELLARIS_API FKRCondReplicatedProperty
{
	using FCustomSerializer = TFunction<bool( FProperty*, void*, FNetDeltaSerializeInfo& )>;

	FKRCondReplicatedProperty() = default;
	/** Looks up the property and its rep notify function in the class that declares them. */
	FKRCondReplicatedProperty( UClass* inClass, FName propertyName, FName repNotifyName = NAME_None, FCustomSerializer customSerializer = nullptr );

	FProperty* Property = nullptr;
	/** The function that the client calls after each update. It may take the previous value as its parameter. */
	UFunction* RepNotifyFunction = nullptr;
	FCustomSerializer CustomNetDeltaSerializer;

	EKRCondPropertyKind Kind = EKRCondPropertyKind::Raw;
	UScriptStruct* Struct = nullptr;
	int32 NestedBaseStateIndex = INDEX_NONE;
	TSharedPtr<FKRCondReplicatedProperty> InnerProperty; // For an array, describes its elements.
	int32 InnerElementSize = 0;
};

/** The conditional properties of a class, shared by all its objects. */
struct TESSELLARIS_API FKRCondPropsClassData
{
	/** Returns the data of a class, creating it on first use. Safe on any thread. */
	static FKRCondPropsClassData& FindOrCreate( UClass* inClass );

	TArray<FKRCondReplicatedProperty> Properties;
	int32 NumNestedBaseStates = 0;
	TMap<FName, int32> PropertyIndexByName;
	FStructProperty* ReplicatorProperty = nullptr;
};

/** Records what one connection has received of one object. */
class FKRConditionalPropertyReplicatorDeltaState final : public INetDeltaBaseState
{
public:
	explicit FKRConditionalPropertyReplicatorDeltaState( const FKRCondPropsClassData& classData );

	bool IsStateEqual( INetDeltaBaseState* otherState ) override;

	TBitArray<TInlineAllocator<4>> RelevantProperties;
	TBitArray<TInlineAllocator<4>> PendingInitialSend; // The properties to send even if they have not changed.
	TArray<int32, TInlineAllocator<16>> LastSentChangelistNumbers;
	TArray<TSharedPtr<INetDeltaBaseState>> NestedBaseStates;
	int32 RelevancyCacheGeneration = 0;
};

/** The replicator's state for one object. Created when the object first replicates, or when another object subscribes to its relevancy changes. */
class TESSELLARIS_API FKRConditionalPropertyReplicatorState
{
public:
	explicit FKRConditionalPropertyReplicatorState( UObject* owner );

	void MarkPropertyDirty( int32 propertyIndex );
	void MarkPropertyDirty( FName propertyName );
	void InvalidateRelevantPropertiesCache();
	/** Ends the process with a fatal error if this state belongs to another object. */
	void EnsureStateOwnerIsTheSame( const UObject* owner ) const;
	bool NetDeltaSerialize( FNetDeltaSerializeInfo& info );

	static void InitializeClassData( UClass* inClass, FKRCondPropsClassData& classData );

	TScriptInterface<IKRConditionalReplicationInterface> mStateOwner;
	FSimpleMulticastDelegate mOnInvalidateRelevantPropertiesCache;

private:
	/** A received value that refers to objects that have not replicated yet, or that may disappear and replicate again. */
	struct FWaitingValue
	{
		TArray<uint8> Bits;
		int64 NumBits = 0;
		/** The objects that the references led to when the value was read; null for those that were missing. */
		TMap<FNetworkGUID, TWeakObjectPtr<UObject>> References;

		/** Returns whether an object that is missing from the value exists now. */
		bool HasArrivals( UPackageMap& map ) const;
	};

	static FStructProperty* ValidateReplicatorPropertyPreconditions( UClass* inClass );
	static void InitializeDerivedDataForProperty( FKRCondReplicatedProperty& property, int32& numNestedBaseStates );

	bool IsPropertyRelevantForConnection( const FNetDeltaSerializeInfo& info, const FKRCondReplicatedProperty& property ) const;
	void UpdateRelevance( const FNetDeltaSerializeInfo& info, FKRConditionalPropertyReplicatorDeltaState& deltaState );
	void MarkReplicatorDirty() const;

	bool Write( FNetDeltaSerializeInfo& info );
	bool Read( FNetDeltaSerializeInfo& info );
	bool ReadArrived( FNetDeltaSerializeInfo& info );
	/** Reads one property and calls its rep notify function. */
	bool ReadProperty( FNetDeltaSerializeInfo& info, int32 propertyIndex );

	static bool NetDeltaSerializeProperty(
		FNetDeltaSerializeInfo& info, const FKRCondReplicatedProperty& property, void* value, FKRConditionalPropertyReplicatorDeltaState* deltaState );
	static bool NetDeltaSerializeArray( FNetDeltaSerializeInfo& info, const FKRCondReplicatedProperty& property, void* value );
	static FNetDeltaSerializeInfo MakeChildDeltaSerializeInfo( const FNetDeltaSerializeInfo& info );

	const FKRCondPropsClassData* mClassData;
	/** One counter for each property, incremented from any thread whenever the property is marked dirty. */
	TArray<int32, TInlineAllocator<16>> mActiveChangelistNumbers;
	int32 mRelevancyCacheGeneration = 0;
	/** Whether a connection has found a property relevant since the last invalidation. While none has, a change need not wake the net driver. */
	std::atomic<bool> mIsRelevantToAnyone = false;
	TMap<int32, FWaitingValue> mWaitingValues;
};

/**
 * Replicates properties of its owner only to the connections for which they are relevant, and only after they were marked dirty.
 * 
 * The owner declares exactly one replicated property of this type, push-based and without a condition, and implements
 * IKRConditionalReplicationInterface. The conditional properties themselves are not declared as replicated.
 */
USTRUCT()
struct TESSELLARIS_API FKRConditionalPropertyReplicator
{
	GENERATED_BODY()

	FKRConditionalPropertyReplicator() = default;
	// Copying does not copy the state, which belongs to one owner only.
	FKRConditionalPropertyReplicator( const FKRConditionalPropertyReplicator& ) {}
	FKRConditionalPropertyReplicator& operator=( const FKRConditionalPropertyReplicator& ) { return *this; }

	/** Marks a conditional property for replication; call it after every change. Safe on any thread, as long as the objects differ. */
	void MarkPropertyDirty( FName propertyName ) const
	{
		if( mState )
		{
			mState->MarkPropertyDirty( propertyName );
		}
	}
	/** Discards the cached relevancy. Call it whenever the owner's IsPropertyRelevantForConnection may give a different result. */
	void InvalidateRelevantPropertiesCache() const
	{
		if( mState )
		{
			mState->InvalidateRelevantPropertiesCache();
		}
	}

	bool NetDeltaSerialize( FNetDeltaSerializeInfo& info );
	void AddStructReferencedObjects( FReferenceCollector& collector ) { AddReferencedObjects( collector ); }
	void AddReferencedObjects( FReferenceCollector& collector ) const;
	FSimpleMulticastDelegate& GetOrComputeOnInvalidateRelevantPropertiesCache( UObject* owner ) const;

private:
	FKRConditionalPropertyReplicatorState& FindOrCreateState( UObject* owner ) const;

	mutable TSharedPtr<FKRConditionalPropertyReplicatorState, ESPMode::ThreadSafe> mState;
};

template<> struct TStructOpsTypeTraits<FKRConditionalPropertyReplicator> : public TStructOpsTypeTraitsBase2<FKRConditionalPropertyReplicator>
{
	enum
	{
		WithNetDeltaSerializer = true,
		WithAddStructReferencedObjects = true,
	};
};
