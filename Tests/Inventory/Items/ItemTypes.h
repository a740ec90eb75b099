/*
 * Declares small stand-alone classes for inventory, replication and item descriptor tests. A box
 * owns an inventory and decides by its guest list who receives the contents, while a machine
 * carries properties of many types that travel through a conditional replicator instead of the
 * usual replicated flag. Listeners and notify counters record what happened, so that a test can
 * compare it later. The buildings and descriptors at the end just set fixed values in their
 * constructors, with some descriptors pointing at a building class.
 */
#pragma once

#include "Buildables/KRBuildableGenerator.h"
#include "Buildables/KRBuildableLightSource.h"
#include "Buildables/KRBuildableManufacturerVariablePower.h"
#include "GameFramework/Actor.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRLegacyItemStateActorInterface.h"
#include "Net/Serialization/FastArraySerializer.h"
#include "Resources/KRBuildingDescriptor.h"
#include "Resources/KRPoleDescriptor.h"
#include "Resources/KRPowerShardDescriptor.h"
#include "Save/KRSaveInterface.h"
#include "ItemTypes.generated.h"

/** An inventory that says what happened to it, and may lose at once what comes in. */
UCLASS()
class UTestInventory : public UKRInventoryComponent
{
	GENERATED_BODY()

public:
	// When set, whatever is added is emptied out again inside OnItemsAdded, so the code that adds
	// has to cope with an inventory that changes under it.
	bool bDevours = false;
	// The sources of the latest reordering; each new one overwrites the last.
	TArray<int32> Reordered;

protected:
	virtual void OnItemsAdded(int32 Index, int32 Num, UKRInventoryComponent* Source) override;
	virtual void OnSlotsReordered(const TArray<int32>& Sources) override { Reordered = Sources; }
};

/** A box whose contents concern only those who may look into it. */
UCLASS()
class ATestBox : public AActor, public IKRConditionalReplicationInterface
{
	GENERATED_BODY()

public:
	ATestBox();
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;
	// The property is ignored, so a connection gets either everything or nothing. With an empty
	// guest list nobody gets anything.
	virtual bool IsPropertyRelevantForConnection(UNetConnection* Connection, const FProperty* Property) const override { return Guests.Contains(Connection); }
	void SetGuests(const TArray<UNetConnection*>& InGuests);

	UPROPERTY()
	TObjectPtr<UTestInventory> Inventory;

	// Replicated but transient: it goes over the network and is not saved.
	UPROPERTY(Replicated, Transient)
	FKRConditionalPropertyReplicator mPropertyReplicator;

	// These pointers are compared with the connection that is asked about, never followed. Change
	// them through SetGuests, which also clears the cached answers.
	TArray<UNetConnection*> Guests;
};

/** Writes down the script events of an inventory. */
UCLASS()
class UItemListener : public UObject
{
	GENERATED_BODY()

public:
	void ListenTo(UKRInventoryComponent* Inventory);

	UFUNCTION()
	void Added(TSubclassOf<UKRItemDescriptor> ItemClass, int32 Num, UKRInventoryComponent* Source);
	UFUNCTION()
	void Removed(TSubclassOf<UKRItemDescriptor> ItemClass, int32 Num, UKRInventoryComponent* Target);
	UFUNCTION()
	void Resized(int32 OldSize, int32 NewSize);
	UFUNCTION()
	void Updated(int32 Index);

	/** Like "+20 Clay", "-5 Clay", "4>2" and "#3". */
	TArray<FString> Events;
};

// Mixes a plain value with a nested array, and is used both alone and as an array element.
USTRUCT()
struct FTestPair
{
	GENERATED_BODY()

	UPROPERTY()
	FName Name;

	UPROPERTY()
	TArray<int32> Numbers;
};

USTRUCT()
struct FTestFastItem : public FFastArraySerializerItem
{
	GENERATED_BODY()

	UPROPERTY()
	int32 Value = 0;
};

USTRUCT()
struct FTestFastArray : public FFastArraySerializer
{
	GENERATED_BODY()

	UPROPERTY()
	TArray<FTestFastItem> Items;

	// Sends changes per item rather than the array as a whole. The engine learns of changes
	// through MarkItemDirty or MarkArrayDirty.
	bool NetDeltaSerialize(FNetDeltaSerializeInfo& Info) { return FastArrayDeltaSerialize(Items, Info, *this); }
};

template<> struct TStructOpsTypeTraits<FTestFastArray> : public TStructOpsTypeTraitsBase2<FTestFastArray>
{
	// Without this trait the engine would not call NetDeltaSerialize and would treat the struct
	// like any other.
	enum
	{
		WithNetDeltaSerializer = true
	};
};

/** Has a conditional property of every kind. */
UCLASS()
class ATestMachine : public AActor, public IKRConditionalReplicationInterface
{
	GENERATED_BODY()

public:
	ATestMachine();
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;
	virtual void GetConditionalReplicatedProps(TArray<FKRCondReplicatedProperty>& OutProps) const override;
	virtual bool IsPropertyRelevantForConnection(UNetConnection* Connection, const FProperty* Property) const override;

	// Receives the value from before the update: when a new client copy goes from the default 1 to
	// 2, it records 1.
	UFUNCTION()
	void OnRep_Speed(float OldSpeed) { OldSpeeds.Add(OldSpeed); }
	UFUNCTION()
	void OnRep_Friend() { ++NumFriendNotifies; }

	// This and the properties below lack the Replicated flag; they reach clients because
	// GetConditionalReplicatedProps lists them. A new one has to be added there too.
	UPROPERTY()
	float Speed = 1.f;
	UPROPERTY()
	FVector Place = FVector::ZeroVector;
	UPROPERTY()
	FString Text;
	UPROPERTY()
	FTestPair Pair;
	UPROPERTY()
	TArray<int32> Numbers;
	UPROPERTY()
	TArray<FTestPair> Pairs;
	UPROPERTY()
	TArray<FName> Names;
	// A change needs two marks: MarkArrayDirty on the array itself and MarkPropertyDirty on the
	// replicator.
	UPROPERTY()
	FTestFastArray Fast;
	// An object reference, which a client can resolve only once it has its own copy of that actor.
	UPROPERTY()
	TObjectPtr<AActor> Friend;
	/** Concerns nobody while it is closed. */
	UPROPERTY()
	int32 Secret = 0;

	UPROPERTY(Replicated, Transient)
	FKRConditionalPropertyReplicator mPropertyReplicator;

	// Not replicated, so it matters on the server. After changing it, invalidate the replicator's
	// cache, or the old answer about Secret may stay in use.
	bool bIsOpen = false;
	int32 NumFriendNotifies = 0;
	TArray<float> OldSpeeds;
};

/** What held the state of an item in old saves. */
UCLASS()
class ATestLegacyState : public AActor, public IKRLegacyItemStateActorInterface
{
	GENERATED_BODY()

public:
	virtual FKRDynamicStruct ConvertToItemState(TSubclassOf<UKRItemDescriptor> ItemClass) const override;
};

// Buildings, and items that describe them

UCLASS()
class ATestLamp : public AKRBuildableLightSource
{
	GENERATED_BODY()
public:
	ATestLamp()
	{
		mPowerConsumption = 3.f;
		mDisplayName = FText::FromString(TEXT("Lamp"));
	}
};

UCLASS()
class ATestTurbine : public AKRBuildableGenerator
{
	GENERATED_BODY()
public:
	ATestTurbine()
	{
		// Consumption and production differ, so a reader that takes the wrong field gets 1 instead
		// of 75.
		mPowerConsumption = 1.f;
		mPowerProduction = 75.f;
	}
};

UCLASS()
class ATestAccelerator : public AKRBuildableManufacturerVariablePower
{
	GENERATED_BODY()
public:
	ATestAccelerator()
	{
		// The plain consumption of 50 lies halfway between the estimates of 10 and 90, yet equals
		// neither, so the three fields can be told apart.
		mPowerConsumption = 50.f;
		mEstimatedMininumPowerConsumption = 10.f;
		mEstimatedMaximumPowerConsumption = 90.f;
	}
};

UCLASS()
class UTestLampItem : public UKRBuildingDescriptor
{
	GENERATED_BODY()
public:
	UTestLampItem() { mBuildableClass = ATestLamp::StaticClass(); }
};

UCLASS()
class UTestTurbineItem : public UKRBuildingDescriptor
{
	GENERATED_BODY()
public:
	UTestTurbineItem() { mBuildableClass = ATestTurbine::StaticClass(); }
};

UCLASS()
class UTestAcceleratorItem : public UKRBuildingDescriptor
{
	GENERATED_BODY()
public:
	UTestAcceleratorItem() { mBuildableClass = ATestAccelerator::StaticClass(); }
};

// Names no buildable class, unlike the three descriptors above, so code that looks for the
// building has to manage without one.
UCLASS()
class UTestHomelessItem : public UKRBuildingDescriptor
{
	GENERATED_BODY()
};

UCLASS()
class UTestPoleItem : public UKRPoleDescriptor
{
	GENERATED_BODY()
public:
	UTestPoleItem();
};

UCLASS()
class UTestShardItem : public UKRPowerShardDescriptor
{
	GENERATED_BODY()
public:
	UTestShardItem()
	{
		// The two bonuses have different values, 0.5 and 2, so mixing them up shows.
		mPowerShardType = EPowerShardType::PST_Overclock;
		mExtraPotential = 0.5f;
		mExtraProductionBoost = 2.f;
	}
};

/** Has a size that the settings do not know. */
UCLASS()
class UTestEndlessItem : public UKRItemDescriptor
{
	GENERATED_BODY()
public:
	UTestEndlessItem() { mStackSize = EStackSize::SS_LAST_ENUM; }
};
