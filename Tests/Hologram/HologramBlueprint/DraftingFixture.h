#pragma once

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintProxy.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableStorage.h"
#include "Builders.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "HologramFixture.h"
#include "Hologram/KRBlueprintHologram.h"
#include "Net/NetSocket.h"
#include "Progression/KRRecipeManager.h"
#include "SampleFactory.h"

#include <deque>

inline constexpr const TCHAR* Clay = TEXT("Items/Desc_Clay");
inline constexpr const TCHAR* TinPlate = TEXT("Items/Desc_TinPlate");

/** A server with drafting yards, and players who build with their own guns. */
class FDraftingFixture : public FBuildingFixture
{
public:
	explicit FDraftingFixture(ENetMode NetMode = NM_DedicatedServer)
		: Server(Open(NetMode == NM_ListenServer ? TEXT("?listen") : TEXT(""), { NetMode }))
	{}
	~FDraftingFixture() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	/** Lets a player join and stand at a distance from the site, with 1000 clay and 1000 tin plates. */
	FTestBuilder& Hire(const FVector& Offset = FVector(-3500, 0, 0)) { return Hire(Server, Offset); }
	FTestBuilder& Hire(FTestWorld& World, const FVector& Offset)
	{
		return Hire(World, OpenClient(World, FString::Printf(TEXT("?Name=Drafter%d"), int32(Builders.size()))), Offset);
	}
	FTestBuilder& Hire(FTestWorld& World, FTestWorld& Client, const FVector& Offset)
	{
		FTestBuilder& Builder = Builders.emplace_back(*this, World, Client, Site + Offset);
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

	/** Builds one building in the middle of a yard. */
	AKRBuildable* PutInside(
		AKRBuildableBlueprintDesigner* Yard, const TCHAR* Building, const TCHAR* Recipe, const TFunction<void(AKRBuildable&)>& BeforeFinish = nullptr)
	{
		AKRBuildable* const Built = SpawnBuilding(Server, LoadContentClass(Building), Yard->GetOffsetTransform(),
			[&](AKRBuildable& New)
			{
				New.SetBuiltWithRecipe(LoadContentClass(Recipe));
				New.SetInsideBlueprintDesigner(Yard);
				if (BeforeFinish)
				{
					BeforeFinish(New);
				}
			});
		Yard->OnBuildableConstructedInsideDesigner(Built);
		AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(Built->GetBuiltWithRecipe());
		return Built;
	}

	/** Builds a plan of Tests/Support/Content/Blueprints on the floor of a yard, and unlocks its recipes. */
	void Draft(const AKRBuildableBlueprintDesigner* Yard, const TCHAR* Plan)
	{
		UClass* const Class = LoadContentClass(FString(TEXT("/Tests/Blueprints/")) + Plan);
		ASampleFactory* const Factory = Server->SpawnActor<ASampleFactory>(Class, Yard->GetOffsetTransform());
		ASSERT_TRUE(Factory->Build());
		Factory->Destroy();
		for (const AKRBuildable* const Building : Yard->GetBuildablesInBlueprintDesigner())
		{
			AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(Building->GetBuiltWithRecipe());
		}
		Advance(0.1);
	}

	/** Returns the copy of a building in a client's world. */
	template<class T> static T* OnClient(const FTestBuilder& Builder, const T* Building)
	{
		return CastChecked<T>(FindBuildableAt(Builder.World, Building->GetActorLocation()));
	}

	/** Saves the yard from the client's terminal, and waits until the client has the file. */
	UKRBlueprintDescriptor* Save(const FTestBuilder& Builder, const AKRBuildableBlueprintDesigner* Yard, const TCHAR* Name)
	{
		FBlueprintRecord Record;
		Record.BlueprintName = Name;
		OnClient(Builder, Yard)->SaveBlueprint(Record, CastChecked<AKRPlayerController>(Builder.World.GetPlayer()));
		const auto FindBlueprint = [&] { return AKRBlueprintSubsystem::Get(Builder.World.Get())->FindBlueprintDescriptor(Name); };
		EXPECT_TRUE(AdvanceUntil([&] { return FindBlueprint() != nullptr; }, 20));
		return AKRBlueprintSubsystem::Get(Server.Get())->FindBlueprintDescriptor(Name);
	}

	/** Takes a blueprint up as a hotbar key does, and waits for the gun. */
	void Choose(const FTestBuilder& Builder, const TCHAR* Blueprint)
	{
		Builder.Character->HotKeyBlueprint(Blueprint);
		EXPECT_TRUE(AdvanceUntil([&] { return Cast<AKRBlueprintHologram>(Builder.Hologram()) && Cast<AKRBlueprintHologram>(Builder.ServerHologram()); }, 10));
		Advance(0.1);
	}

	FTestWorld& Server;

private:
	std::deque<FTestBuilder> Builders;
};

/** A server on which a test holds the holograms of blueprints, without keys and clients. */
class FPreviewFixture : public FDraftingFixture
{
public:
	/** Saves the yard, and returns the blueprint. */
	UKRBlueprintDescriptor* SaveYard(const TCHAR* Name)
	{
		FBlueprintRecord Record;
		Record.BlueprintName = Name;
		Yard->SaveBlueprint(Record, Drafter);
		Advance(0.1);
		return AKRBlueprintSubsystem::Get(Server.Get())->FindBlueprintDescriptor(Name);
	}

	/** Takes up a fresh hologram of a blueprint. */
	AKRBlueprintHologram* Hold(UKRBlueprintDescriptor* Blueprint, const TCHAR* Mode = TEXT("Hologram/BuildMode_Default"))
	{
		Gun->GetBuildState()->SetActiveBlueprintDescriptor(Blueprint);
		auto* const Hologram = CastChecked<AKRBlueprintHologram>(Gun->Hold(TEXT("Blueprints/Recipe_Blueprint")));
		Gun->SetCurrentBuildGunMode(LoadContentClass(Mode));
		return Hologram;
	}

	AKRBuildableBlueprintDesigner* Yard = PutYard();
	AKRPlayerController* Drafter = CastChecked<AKRPlayerController>(Server.Join(TEXT("?Name=Ada")));
	ATestBuildGun* Gun = ATestBuildGun::GiveTo(CastChecked<AKRCharacterPlayer>(Drafter->GetPawn()));
};
