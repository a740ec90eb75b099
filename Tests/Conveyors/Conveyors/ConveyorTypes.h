#pragma once

#include "Buildables/KRBuildableConveyorBase.h"
#include "Inventory/KRLegacyItemStateActorInterface.h"
#include "ConveyorTypes.generated.h"

/** Hands out numbered items, and takes items in and notes their numbers. An item carries its number in its state. */
UCLASS()
class ABeltTerminal : public AKRBuildable
{
	GENERATED_BODY()

public:
	ABeltTerminal();
	virtual void BeginPlay() override;
	virtual void Factory_Tick(float DeltaTime) override;
	virtual bool Factory_GrabOutput_Implementation(
		UKRFactoryConnectionComponent* Connection, FInventoryItem& OutItem, float& OutOffsetBeyond, TSubclassOf<UKRItemDescriptor> Type) override;

	/** Returns the item with this number. Even numbers are ore and odd ones are plates. */
	FInventoryItem MakeItem(int32 Number) const;
	/** Returns the number of an item, or -1 if it has lost its state. */
	static int32 GetNumber(const FInventoryItem& Item);

	UPROPERTY()
	TObjectPtr<UKRFactoryConnectionComponent> Input;
	UPROPERTY()
	TObjectPtr<UKRFactoryConnectionComponent> Output;

	UPROPERTY(SaveGame)
	int32 NumGiven = 0;
	UPROPERTY(SaveGame)
	int32 MaxGiven = 1000000;
	UPROPERTY(SaveGame)
	bool bTakes = true;
	UPROPERTY(SaveGame)
	TArray<int32> Taken;

private:
	UPROPERTY()
	TArray<TSubclassOf<UKRItemDescriptor>> ItemClasses;
};

/** Holds the state of an item as in old saves. */
UCLASS()
class AOldItemState : public AActor, public IKRLegacyItemStateActorInterface
{
	GENERATED_BODY()

public:
	static constexpr int32 Number = 77;
	virtual FKRDynamicStruct ConvertToItemState(TSubclassOf<UKRItemDescriptor> ItemClass) const override;
};

/** A lift that is 400 units high. */
UCLASS()
class ALiftProbe : public AKRBuildableConveyorBase
{
	GENERATED_BODY()

public:
	ALiftProbe();
};
