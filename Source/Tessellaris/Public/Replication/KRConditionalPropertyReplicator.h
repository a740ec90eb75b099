#pragma once

#include "Containers/BitArray.h"
#include "Containers/Map.h"
#include "Templates/Function.h"
#include "Templates/SharedPointer.h"
#include "UObject/CoreNet.h"
#include "UObject/ScriptInterface.h"
#include "UObject/UnrealType.h"
#include "KRConditionalPropertyReplicator.generated.h"

class FReferenceCollector;
class IKRConditionalReplicationInterface;

/** How a conditional property is written. */
enum class EKRCondPropertyKind : int32
{
	Raw, // its bytes
	NetSerializeItem, // as the engine writes it
	Struct, // member by member
	DeltaStruct, // by the structure, which remembers what each connection has
	CustomDelta, // by a function of the class, in the same way
	RawArray, // a count, and the bytes of all elements
	ElementArray, // a count, and one element after the other
};

/** One property that an object sends under conditions. The first members are the class's to fill, the others follow from them. */
struct TESSELLARIS_API FKRCondReplicatedProperty
{
	using FCustomSerializer = TFunction<bool( FProperty*, void*, FNetDeltaSerializeInfo& )>;

	FKRCondReplicatedProperty() = default;
	/** Finds the property, and the function that the client calls after each update, in the class that declares them. */
	FKRCondReplicatedProperty( UClass* inClass, FName propertyName, FName repNotifyName = NAME_None, FCustomSerializer customSerializer = nullptr );

	FProperty* Property = nullptr;
	/** May take the value from before. */
	UFunction* RepNotifyFunction = nullptr;
	FCustomSerializer CustomNetDeltaSerializer;

	EKRCondPropertyKind Kind = EKRCondPropertyKind::Raw;
	UScriptStruct* Struct = nullptr;
	int32 NestedBaseStateIndex = INDEX_NONE;
	TSharedPtr<FKRCondReplicatedProperty> InnerProperty; // of an array: its elements
	int32 InnerElementSize = 0;
};

/** What all objects of a class have in common. */
struct TESSELLARIS_API FKRCondPropsClassData
{
	/** Made when first asked for; from any thread. */
	static FKRCondPropsClassData& FindOrCreate( UClass* inClass );

	TArray<FKRCondReplicatedProperty> Properties;
	int32 NumNestedBaseStates = 0;
	TMap<FName, int32> PropertyIndexByName;
	FStructProperty* ReplicatorProperty = nullptr;
};

/** What one connection has of one object. */
class FKRConditionalPropertyReplicatorDeltaState final : public INetDeltaBaseState
{
public:
	explicit FKRConditionalPropertyReplicatorDeltaState( const FKRCondPropsClassData& classData );

	bool IsStateEqual( INetDeltaBaseState* otherState ) override;

	TBitArray<TInlineAllocator<4>> RelevantProperties;
	TBitArray<TInlineAllocator<4>> PendingInitialSend; // to be sent whether or not they have changed
	TArray<int32, TInlineAllocator<16>> LastSentChangelistNumbers;
	TArray<TSharedPtr<INetDeltaBaseState>> NestedBaseStates;
	int32 RelevancyCacheGeneration = 0;
};

/** The replicator's side of one object. It is made when the object first replicates, or when somebody follows its answers. */
class TESSELLARIS_API FKRConditionalPropertyReplicatorState
{
public:
	explicit FKRConditionalPropertyReplicatorState( UObject* owner );

	void MarkPropertyDirty( int32 propertyIndex );
	void MarkPropertyDirty( FName propertyName );
	void InvalidateRelevantPropertiesCache();
	/** Ends the process if the state is another object's. */
	void EnsureStateOwnerIsTheSame( const UObject* owner ) const;
	bool NetDeltaSerialize( FNetDeltaSerializeInfo& info );

	static void InitializeClassData( UClass* inClass, FKRCondPropsClassData& classData );

	TScriptInterface<IKRConditionalReplicationInterface> mStateOwner;
	FSimpleMulticastDelegate mOnInvalidateRelevantPropertiesCache;

private:
	/** What came with references to objects that are not here yet, or may go and come back. */
	struct FWaitingValue
	{
		TArray<uint8> Bits;
		int64 NumBits = 0;
		FNetReferences References;
	};

	static FStructProperty* ValidateReplicatorPropertyPreconditions( UClass* inClass );
	static void InitializeDerivedDataForProperty( FKRCondReplicatedProperty& property, int32& numNestedBaseStates );

	bool IsPropertyRelevantForConnection( const FNetDeltaSerializeInfo& info, const FKRCondReplicatedProperty& property ) const;
	void UpdateRelevance( const FNetDeltaSerializeInfo& info, FKRConditionalPropertyReplicatorDeltaState& deltaState ) const;
	void MarkReplicatorDirty() const;

	bool Write( FNetDeltaSerializeInfo& info );
	bool Read( FNetDeltaSerializeInfo& info );
	bool ReadArrived( FNetDeltaSerializeInfo& info );
	/** Reads one value and tells the object of it. */
	bool ReadProperty( FNetDeltaSerializeInfo& info, int32 propertyIndex );

	static bool NetDeltaSerializeProperty(
		FNetDeltaSerializeInfo& info, const FKRCondReplicatedProperty& property, void* value, FKRConditionalPropertyReplicatorDeltaState* deltaState );
	static bool NetDeltaSerializeArray( FNetDeltaSerializeInfo& info, const FKRCondReplicatedProperty& property, void* value );
	static FNetDeltaSerializeInfo MakeChildDeltaSerializeInfo( const FNetDeltaSerializeInfo& info );

	const FKRCondPropsClassData* mClassData;
	TArray<int32, TInlineAllocator<16>> mActiveChangelistNumbers; // one for each property; goes up with each mark, from any thread
	int32 mRelevancyCacheGeneration = 0;
	TMap<int32, FWaitingValue> mWaitingValues;
};

/**
 * Sends properties of its owner only to the connections that they concern, and only when they were marked.
 *
 * The owner has it as its one replicated property of this type, pushed and without a condition, and implements
 * IKRConditionalReplicationInterface. The conditional properties themselves are not replicated ones.
 */
USTRUCT()
struct TESSELLARIS_API FKRConditionalPropertyReplicator
{
	GENERATED_BODY()

	FKRConditionalPropertyReplicator() = default;
	// A copy of the owner's values is not the owner.
	FKRConditionalPropertyReplicator( const FKRConditionalPropertyReplicator& ) {}
	FKRConditionalPropertyReplicator& operator=( const FKRConditionalPropertyReplicator& ) { return *this; }

	/** After every change of a conditional property. From any thread, for different objects. */
	void MarkPropertyDirty( FName propertyName ) const
	{
		if( mState )
		{
			mState->MarkPropertyDirty( propertyName );
		}
	}
	/** Whenever the owner may answer otherwise to whom its properties concern. */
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
