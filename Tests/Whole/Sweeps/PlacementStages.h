#pragma once

#include "CoreMinimal.h"

/** A look at a point, relative to the origin of a stage. */
struct FStageAim
{
	FVector Target;
	FVector EyeOffset{ 0.0, -500.0, 700.0 };
};

/** A small scene in which buildings can be placed, with the aims of a player who places one there. */
struct FPlacementStage
{
	/** A building that the server spawns. */
	struct FProp
	{
		const TCHAR* Package;
		FVector Location = FVector::ZeroVector;
	};

	const TCHAR* Name;
	/** The first build step takes the first aim, and each further step the last aim with which it can go on. */
	TArray<FStageAim> Aims;
	TArray<FProp> Props;
	/** The recipe of a belt, pipe or wire that the player lays before he begins, and his aims for it. */
	const TCHAR* LineRecipe = nullptr;
	TArray<FStageAim> LineAims;
	FVector Origin{ 5000.0, 5000.0, 0.0 };
	/** Whether the stage is a resource of the map. For all buildings but extractors it would be bare ground once more. */
	bool bIsResource = false;
};

/** Returns the stages of the start map. A building that can be placed on none of them needs one more. */
const TArray<FPlacementStage>& GetPlacementStages();
