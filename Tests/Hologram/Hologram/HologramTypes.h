#pragma once

#include "Buildables/KRBuildable.h"
#include "Components/SplineComponent.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Hologram/KRFactoryHologram.h"
#include "Progression/KRRecipe.h"
#include "Resources/KRExtractableResourceInterface.h"
#include "UObject/CoreNet.h"
#include "UObject/ScriptInterface.h"

#include "HologramTypes.generated.h"

/** A hologram that uses all that a construct message offers: children, an upgrade target, and marked properties of every kind. */
UCLASS()
class ACompositeHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	static constexpr int32 MaxCopies = 5;

	void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;
	int32 GetBaseCostMultiplier() const override { return Copies; }
	AActor* GetUpgradedActor() const override { return UpgradeTarget; }

	/** Spawns a child, which stands ten metres to the side. */
	AKRHologram* AddPart(FName Name, const TCHAR* Recipe);

	UPROPERTY()
	TObjectPtr<AKRHologram> Annex;

	UPROPERTY(ReplicatedUsing=OnRep_Copies, CustomSerialization)
	int32 Copies = 1;

	UPROPERTY(CustomSerialization)
	TObjectPtr<AKRBuildable> UpgradeTarget;

	UPROPERTY(CustomSerialization)
	TObjectPtr<UKRFactoryConnectionComponent> Ends[2];

	UPROPERTY(CustomSerialization)
	TArray<FSplinePointData> Points;

	UPROPERTY(CustomSerialization)
	FTransform Top;

	UPROPERTY(CustomSerialization)
	TScriptInterface<IKRExtractableResourceInterface> Resource;

	int32 CopiesAtLastNotify = 0;

protected:
	TSubclassOf<AKRHologram> GetAllowedChildClass(FName ChildName) const override;
	void LimitConstructMessageValues() override;
	bool TakeUpgradeTargetFromMessage(AActor* Target) override;

	UFUNCTION()
	void OnRep_Copies() { CopiesAtLastNotify = Copies; }
};

/** A building without ports that tells a test when it begins play, and when a hologram asks for its centre line. It always has one. */
UCLASS()
class AWitnessBuilding : public AKRBuildable
{
	GENERATED_BODY()

public:
	void BeginPlay() override
	{
		RecipeAtBeginPlay = GetBuiltWithRecipe();
		IdAtBeginPlay = GetNetConstructionID();
		Super::BeginPlay();
	}

	bool ShouldShowCenterGuidelinesForHologram(const AKRHologram* Hologram) const override
	{
		if (OnAskedForCentreLine)
		{
			OnAskedForCentreLine();
		}
		return true;
	}

	TFunction<void()> OnAskedForCentreLine;
	const UClass* RecipeAtBeginPlay = nullptr;
	FNetConstructionID IdAtBeginPlay;
};

/** Sends an object as its place in a list that the writer and the reader share, so that a test can send objects that do not replicate. */
UCLASS()
class UListPackageMap : public UPackageMap
{
	GENERATED_BODY()

public:
	bool SerializeObject(FArchive& Ar, UClass* InClass, UObject*& Object, FNetworkGUID* OutNetGUID) override
	{
		int32 Index = Ar.IsSaving() ? Objects.AddUnique(Object) : INDEX_NONE;
		Ar << Index;
		Object = Objects[Index];
		return true;
	}

private:
	TArray<UObject*> Objects;
};
