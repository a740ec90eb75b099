/*
 * Declares a hologram whose marked members cover a number, an object pointer, a fixed array, an
 * array of structs, a transform and an interface. The number, Copies, also sets the cost
 * multiplier and is recorded by its notify function when it replicates.
 */
#pragma once

#include "Buildables/KRBuildable.h"
#include "Components/SplineComponent.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Hologram/KRFactoryHologram.h"
#include "Resources/KRExtractableResourceInterface.h"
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

	/* The plain mark lets the garbage collector see this reference, but it lacks the
	   CustomSerialization mark of the members below. */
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

	/* Starts at 0, while Copies starts at 1, so the two differ until a notification has run. */
	int32 CopiesAtLastNotify = 0;

protected:
	TSubclassOf<AKRHologram> GetAllowedChildClass(FName ChildName) const override;
	void LimitConstructMessageValues() override;
	bool TakeUpgradeTargetFromMessage(AActor* Target) override;

	UFUNCTION()
	void OnRep_Copies() { CopiesAtLastNotify = Copies; }
};
