#pragma once

#include "BuildGunTypes.h"
#include "Builders.h"
#include "CountActors.h"
#include "HologramFixture.h"
#include "Net/NetSocket.h"

inline constexpr const TCHAR* SmelterRecipe = TEXT("Machines/Recipe_Smelter");
inline constexpr const TCHAR* RollerRecipe = TEXT("Machines/Recipe_Roller");
inline constexpr const TCHAR* Clay = TEXT("Items/Desc_Clay");
inline constexpr const TCHAR* TinPlate = TEXT("Items/Desc_TinPlate");

/** A server, and builders on clients who stand fifteen metres from the site, each with 100 clay and 20 tin plates. */
class FBuildGunFixture : public FBuildingFixture
{
public:
	~FBuildGunFixture() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	FTestBuilder AddBuilder(const FVector& Offset = FVector(-1500, 0, 0))
	{
		FTestBuilder Builder(*this, Server, OpenClient(Server, FString::Printf(TEXT("?Name=Builder%d"), ++NumBuilders)), Site + Offset);
		Builder.Give(Clay, 100);
		Builder.Give(TinPlate, 20);
		return Builder;
	}

	void UseSmelterHologram(UClass* Class)
	{
		AKRBuildable* const Smelter = ChangeDefaults<AKRBuildable>(LoadContentClass(TEXT("Machines/Build_Smelter")));
		Smelter->mHologramClass->AddToRoot(); // The class is put back after the test, so it must not be collected.
		Smelter->mHologramClass = Class;
	}

	/** Stands a machine of Content/Machines on the server, built with its recipe, and lets it replicate. */
	AKRBuildable* PutMachine(const FString& Name, const FVector& Location)
	{
		AKRBuildable* const Machine = SpawnBuilding(Server, *(TEXT("Machines/Build_") + Name), Location,
			[&](AKRBuildable& Building) { Building.SetBuiltWithRecipe(LoadContentClass(TEXT("Machines/Recipe_") + Name)); });
		Advance(1);
		return Machine;
	}

	/** Returns the server's buildings of a class of Content/Machines that are not dismantled. */
	TArray<AKRBuildable*> Machines(const FString& Name) const
	{
		TArray<AKRBuildable*> Found;
		for (TActorIterator<AKRBuildable> It(Server, LoadContentClass(TEXT("Machines/Build_") + Name)); It; ++It)
		{
			if (!It->GetIsDismantled())
			{
				Found.Add(*It);
			}
		}
		return Found;
	}

	FTestWorld& Server = Open();

private:
	int32 NumBuilders = 0;
};
