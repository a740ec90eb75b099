#pragma once

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildable.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "SetValue.h"

/** Gives a world a blueprint that has no files. */
inline UKRBlueprintDescriptor* AddBlueprint(UWorld* World, const TCHAR* Name, const FItemAmount& Cost = {}, bool bIsBuildable = true)
{
	FBlueprintRecord Record;
	Record.BlueprintName = Name;
	FBlueprintHeader Header;
	Header.BlueprintName = Name;
	if (Cost.ItemClass)
	{
		Header.Cost.Emplace(Cost);
	}
	UKRBlueprintDescriptor* const Blueprint = AKRBlueprintSubsystem::Get(World)->CreateBlueprintDescriptor(Record, Header, false);
	Blueprint->SetRecipeRequirementsAreMet(bIsBuildable);
	return Blueprint;
}

/** Moves a building that has begun play into a designer, or with null out of it. */
inline void MoveIntoDesigner(AKRBuildable* Building, AKRBuildableBlueprintDesigner* Designer) { SetValue(Building, TEXT("mBlueprintDesigner"), Designer); }
