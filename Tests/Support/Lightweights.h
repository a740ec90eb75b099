#pragma once

#include "Buildings.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Progression/KRRecipe.h"

/** Return the class and the recipe of a piece of Content/Architecture, such as "Slab" or "Wall". */
inline UClass* ArchitectureClass(const FString& Name) { return LoadContentClass(TEXT("Architecture/Build_") + Name); }
inline UClass* ArchitectureRecipe(const FString& Name) { return LoadContentClass(TEXT("Architecture/Recipe_") + Name); }

inline AKRLightweightBuildableSubsystem& LightweightsOf(UWorld* World) { return *AKRLightweightBuildableSubsystem::Get(World); }

/** Returns all slots of a class, including the empty ones. */
inline TConstArrayView<FRuntimeBuildableInstanceData> FindLightweights(UWorld* World, UClass* Class)
{
	const TArray<FRuntimeBuildableInstanceData>* const Lightweights = LightweightsOf(World).GetAllRuntimeInstanceData().Find(Class);
	return Lightweights ? TConstArrayView<FRuntimeBuildableInstanceData>(*Lightweights) : TConstArrayView<FRuntimeBuildableInstanceData>();
}

/** Builds a piece with its recipe, as a hologram would, and returns a reference to the lightweight that it has become. */
inline FLightweightBuildableInstanceRef BuildLightweight(
	UWorld* World, const FString& Name, const FTransform& Transform, const TFunction<void(AKRBuildable&)>& BeforeFinish = nullptr)
{
	UClass* const Class = ArchitectureClass(Name);
	const int32 Index = FindLightweights(World, Class).Num();
	SpawnBuildable(World, Class, Transform,
		[&](AKRBuildable& Building)
		{
			Building.SetBuiltWithRecipe(ArchitectureRecipe(Name));
			if (BeforeFinish)
			{
				BeforeFinish(Building);
			}
		});
	FLightweightBuildableInstanceRef Reference;
	Reference.Initialize(&LightweightsOf(World), Class, Index);
	return Reference;
}

inline FLightweightBuildableInstanceRef BuildLightweight(
	UWorld* World, const FString& Name, const FVector& Location, const TFunction<void(AKRBuildable&)>& BeforeFinish = nullptr)
{
	return BuildLightweight(World, Name, FTransform(Location), BeforeFinish);
}

/** Paints a lightweight through its temporary, as the build gun does on the server. */
inline void PaintLightweight(const FLightweightBuildableInstanceRef& Reference, const FFactoryCustomizationData& Paint)
{
	AKRBuildable* const Temporary = Reference.SpawnTemporaryBuildable();
	Temporary->SetIsPaintedByBuildGun(true);
	Temporary->SetCustomizationData_Native(Paint);
}
