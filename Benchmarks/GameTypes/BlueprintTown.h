/*
 * Builds a square grid of real buildings, writes them into a blueprint, and then spawns holograms
 * of that blueprint on request. The constructor does the costly part once and keeps the
 * descriptor, which each call of Hold passes to a new hologram. The buildings stay in the world
 * after the constructor, and the world must outlive the town.
 */
#pragma once

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Hologram/KRBlueprintHologram.h"
#include "Progression/KRRecipe.h"

/** A blueprint of many buildings, a quarter of which are belts. */
class FBlueprintTown
{
public:
	/** Builds the original at a location, and writes the blueprint. */
	FBlueprintTown(UWorld* InWorld, int32 NumBuildings, const FVector& Location = FVector::ZeroVector)
		: World(InWorld)
	{
		TArray<AKRBuildable*> Buildings;
		/* Rounding up leaves room for all buildings. Ten of them give a side of 4, and index 9
		   then stands at (500, 1000) from Location. */
		const int32 Side = FMath::CeilToInt(FMath::Sqrt(float(NumBuildings)));
		for (int32 Index = 0; Index < NumBuildings; ++Index)
		{
			const TCHAR* const Names[] = { TEXT("Machines/*_Smelter"), TEXT("Power/*_Mast"), TEXT("Machines/*_Granary"), TEXT("Conveyors/*_BeltCanvas") };
			const FTransform Place(Location + FVector(Index % Side * 500.0, Index / Side * 500.0, 0.0));
			AKRBuildable* const Building = AKRBuildableSubsystem::Get(World)->BeginSpawnBuildable(Load(Names[Index % 4], TEXT("Build")), Place);
			Building->SetBuiltWithRecipe(Load(Names[Index % 4], TEXT("Recipe")));
			/* The spline must be set before FinishSpawning. The belt is 400 units long, so it ends
			   within the 500 units between buildings. */
			if (AKRBuildableConveyorBelt* const Belt = Cast<AKRBuildableConveyorBelt>(Building))
			{
				*Belt->GetMutableSplinePointData() = { { FVector(0), FVector(200, 0, 0) }, { FVector(400, 0, 0), FVector(200, 0, 0) } };
			}
			Building->FinishSpawning(Place);
			Buildings.Add(Building);
		}

		AKRBlueprintSubsystem& Blueprints = *AKRBlueprintSubsystem::Get(World);
		FBlueprintRecord Record;
		Record.BlueprintName = TEXT("Town");
		FBlueprintHeader Header;
		/* Blueprint is set only if the write succeeds and stays null otherwise; Hold relies on it. */
		if (Blueprints.WriteBlueprintToArchive(Record, FTransform(Location), Buildings, FIntVector(8), Header))
		{
			Blueprints.UpdateCachedHeader(Header);
			Blueprint = Blueprints.CreateBlueprintDescriptor(Record, Header, false);
		}
	}

	/** Spawns the hologram of the blueprint. */
	AKRBlueprintHologram* Hold(const FVector& Location) const
	{
		const FTransform Place(Location);
		/* Spawning is deferred, so that recipe, build class and descriptor are set before the
		   hologram begins play. It is spawned even where it collides with the town. */
		auto* const Hologram = World->SpawnActorDeferred<AKRBlueprintHologram>(
			Load(TEXT("Blueprints/*_Blueprint"), TEXT("Holo")), Place, nullptr, nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn);
		Hologram->SetRecipe(Load(TEXT("Blueprints/*_Blueprint"), TEXT("Recipe")));
		Hologram->SetBuildClass(Load(TEXT("Blueprints/*_Blueprint"), TEXT("Build")));
		Hologram->SetBlueprintDescriptor(Blueprint);
		Hologram->FinishSpawning(Place);
		return Hologram;
	}

private:
	/** Loads a class of the sample content, whose file name starts with the given kind. */
	static UClass* Load(const FString& Name, const TCHAR* Kind)
	{
		const FString Path = TEXT("/Game/") + Name.Replace(TEXT("*"), Kind);
		return LoadClass<UObject>(
			nullptr, *(Path + TEXT(".") + Path.RightChop(Path.Find(TEXT("/"), ESearchCase::CaseSensitive, ESearchDir::FromEnd) + 1) + TEXT("_C")));
	}

	UWorld* World;
	UKRBlueprintDescriptor* Blueprint = nullptr;
};
