#pragma once

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableStorage.h"
#include "Builders.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "HologramFixture.h"
#include "Net/NetSocket.h"

#include <deque>

inline constexpr const TCHAR* Clay = TEXT("Items/Desc_Clay");
inline constexpr const TCHAR* TinPlate = TEXT("Items/Desc_TinPlate");

/** A server with drafting yards, and players on clients who build with their own guns. */
class FDraftingFixture : public FBuildingFixture
{
public:
	~FDraftingFixture() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	/** Lets a player join and stand at a distance from the site, with 1000 clay and 1000 tin plates. */
	FTestBuilder& Hire(const FVector& Offset = FVector(-3500, 0, 0))
	{
		FTestWorld& Client = OpenClient(Server, FString::Printf(TEXT("?Name=Drafter%d"), int32(Builders.size())));
		FTestBuilder& Builder = Builders.emplace_back(*this, Server, Client, Site + Offset);
		Builder.Give(Clay, 1000);
		Builder.Give(TinPlate, 1000);
		return Builder;
	}

	/** Builds a drafting yard with its store, as its hologram would. */
	AKRBuildableBlueprintDesigner* PutYard(const FVector& Location = Site, double Yaw = 0.0, const TCHAR* Name = TEXT("DraftingYard"))
	{
		const auto Put = [this](const TCHAR* Each, const FTransform& Transform)
		{
			return SpawnBuilding(Server, LoadContentClass(FString(TEXT("Blueprints/Build_")) + Each), Transform,
				[Each](AKRBuildable& New) { New.SetBuiltWithRecipe(LoadContentClass(FString(TEXT("Blueprints/Recipe_")) + Each)); });
		};
		auto* const Yard = CastChecked<AKRBuildableBlueprintDesigner>(Put(Name, FTransform(FRotator(0, Yaw, 0), Location)));
		Yard->SetStorage(
			CastChecked<AKRBuildableStorage>(Put(TEXT("YardStore"), FindComponent<USceneComponent>(Yard, TEXT("StorageLocation"))->GetComponentTransform())));
		return Yard;
	}

	FTestWorld& Server = Open();

private:
	std::deque<FTestBuilder> Builders;
};
