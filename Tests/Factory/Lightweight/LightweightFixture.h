#pragma once

#include "Blueprints/KRBlueprintProxy.h"
#include "CountActors.h"
#include "EngineUtils.h"
#include "Lightweights.h"
#include "UObject/StrongObjectPtr.h"

inline UClass* SwatchOfSlot(int32 Slot) { return LoadContentClass(FString::Printf(TEXT("Customization/Swatch_Slot%d"), Slot)); }

inline FFactoryCustomizationData PaintOfSlot(int32 Slot)
{
	FFactoryCustomizationData Paint;
	Paint.SwatchDesc = SwatchOfSlot(Slot);
	return Paint;
}

/** Describes every valid lightweight with its class, index, place, paint and recipe, so that two worlds can be compared. */
inline std::vector<FString> DescribeLightweights(UWorld* World)
{
	std::vector<FString> Lines;
	for (const auto& Entry : LightweightsOf(World).GetAllRuntimeInstanceData())
	{
		for (int32 Index = 0; Index < Entry.Value.Num(); ++Index)
		{
			if (const FRuntimeBuildableInstanceData& Lightweight = Entry.Value[Index]; Lightweight.IsValid())
			{
				Lines.push_back(FString::Printf(TEXT("%s %d %s %s %s"), *Entry.Key->GetName(), Index, *Lightweight.Transform.GetLocation().ToString(),
					*GetNameSafe(Lightweight.CustomizationData.SwatchDesc.Get()), *Lightweight.BuiltWithRecipe->GetName()));
			}
		}
	}
	std::sort(Lines.begin(), Lines.end());
	return Lines;
}

class Lightweight : public FBuildingFixture
{
protected:
	/** Builds slabs side by side along X. */
	static TArray<FLightweightBuildableInstanceRef> BuildRow(UWorld* World, int32 Num, const TCHAR* Name = TEXT("Slab"), AKRBlueprintProxy* Blueprint = nullptr)
	{
		TArray<FLightweightBuildableInstanceRef> Row;
		for (int32 Index = 0; Index < Num; ++Index)
		{
			Row.Add(BuildLightweight(
				World, Name, FVector(5000 + 800 * Index, 0, 1000), [Blueprint](AKRBuildable& Building) { Building.SetBlueprintProxy(Blueprint); }));
		}
		return Row;
	}

	UClass* const Slab = ArchitectureClass(TEXT("Slab"));

private:
	/** Opening a world collects the content classes that nothing refers to. */
	const TStrongObjectPtr<UClass> KeptSlab{ Slab };
};
