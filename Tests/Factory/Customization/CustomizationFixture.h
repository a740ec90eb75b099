/*
 * Shortens the customization tests: loads descriptors by name, puts them together, paints
 * buildings and reads back what the mesh shows. A test usually spawns a house, passes the result
 * of Looks to Paint and compares ShownFloatsOf or ShownColorOf. These read the custom data of the
 * Cabin mesh and not the stored customization, so the two can be checked against each other.
 */
#pragma once

#include "Buildings.h"
#include "Factory/KRCustomizationRecipe.h"
#include "KRGameState.h"
#include "Progression/KRRecipeManager.h"

#include "Components/StaticMeshComponent.h"
#include "Containers/StringConv.h"
#include "UObject/PropertyPortFlags.h"
#include "UObject/UnrealType.h"

/** Loads a class of Content/Customization. */
inline UClass* Look(const FString& Name) { return LoadContentClass(TEXT("Customization/") + Name); }
inline UClass* Swatch(int32 Slot) { return Look(FString::Printf(TEXT("Swatch_Slot%d"), Slot)); }

/** Returns a customization with the named descriptors, each in the field of its kind. */
inline FFactoryCustomizationData Looks(std::initializer_list<const TCHAR*> Names)
{
	FFactoryCustomizationData Data;
	for (const TCHAR* Name : Names)
	{
		/* Each field takes the class only if it is of the field's kind, and otherwise keeps its
		   value. The order of names does not matter, and of two names of one kind the last wins. */
		const auto Take = [Class = Look(Name)]<class T>(TSubclassOf<T>& Field) { Field = Class->IsChildOf<T>() ? Class : Field.Get(); };
		Take(Data.SwatchDesc);
		Take(Data.PatternDesc);
		Take(Data.MaterialDesc);
		Take(Data.SkinDesc);
	}
	return Data;
}

/* Goes through Execute_, as an interface event must; a direct call on the interface would not
   reach the implementation. */
inline void Paint(AKRBuildable* Building, const FFactoryCustomizationData& Data) { IKRColorInterface::Execute_SetCustomizationData(Building, Data); }

inline AKRBuildable* SpawnHouse(UWorld* World, const FVector& Location = FVector::ZeroVector)
{
	return SpawnBuilding(World, TEXT("Buildables/Build_Stilthouse"), Location);
}

inline UStaticMeshComponent& CabinOf(AKRBuildable* House) { return *FindComponent<UStaticMeshComponent>(House, TEXT("Cabin")); }

inline FLinearColor ShownColorOf(AKRBuildable* House)
{
	const UStaticMeshComponent& Mesh = CabinOf(House);
	/* The alpha is 1 by default, so the result can be compared with constants such as
	   FLinearColor::Red. */
	return FLinearColor(Mesh.GetCustomPrimitiveDataFloat(0), Mesh.GetCustomPrimitiveDataFloat(1), Mesh.GetCustomPrimitiveDataFloat(2));
}

/* Returns a std::vector, which GoogleTest compares and prints element by element. */
inline std::vector<float> ShownFloatsOf(AKRBuildable* House)
{
	const TArray<float>& Floats = CabinOf(House).CustomPrimitiveData;
	return std::vector<float>(Floats.begin(), Floats.end());
}

inline void UnlockLooks(UWorld* World, std::initializer_list<const TCHAR*> Names)
{
	for (const TCHAR* Name : Names)
	{
		AKRRecipeManager::Get(World)->AddAvailableRecipe(Look(FString(TEXT("Recipe_")) + Name));
	}
}
