#pragma once

#include "Builders.h"
#include "EngineUtils.h"
#include "Equipment/KRBuildGunDismantle.h"
#include "Equipment/KRBuildGunPaint.h"
#include "Factory/KRCustomizationRecipe.h"
#include "Inventory/KRCrate.h"
#include "Inventory/KRInventoryComponent.h"
#include "Lightweights.h"
#include "Net/NetSocket.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRSchematicManager.h"
#include "Rendering/KROutlineComponent.h"

#include <deque>

inline UClass* Look(const FString& Name) { return LoadContentClass(TEXT("Customization/") + Name); }
inline UClass* Clay() { return LoadContentClass(TEXT("Items/Desc_Clay")); }
inline UClass* TinPlate() { return LoadContentClass(TEXT("Items/Desc_TinPlate")); }

/** An amount of the two items that the buildings and the paints of these tests cost. */
struct FGoods
{
	int32 Clay = 0;
	int32 TinPlate = 0;

	static FGoods Of(const UKRInventoryComponent& Inventory) { return { Inventory.GetNumItems(::Clay()), Inventory.GetNumItems(::TinPlate()) }; }
	static FGoods Of(const TArray<FInventoryStack>& Stacks)
	{
		FGoods Goods;
		for (const FInventoryStack& Stack : Stacks)
		{
			Goods = Goods + FGoods{ Stack.Item.ItemClass == ::Clay() ? Stack.NumItems : 0, Stack.Item.ItemClass == ::TinPlate() ? Stack.NumItems : 0 };
		}
		return Goods;
	}

	FGoods operator+(const FGoods& Other) const { return { Clay + Other.Clay, TinPlate + Other.TinPlate }; }
	bool operator==(const FGoods&) const = default;
	friend std::ostream& operator<<(std::ostream& Out, const FGoods& Goods) { return Out << Goods.Clay << " clay, " << Goods.TinPlate << " tin plates"; }
};

/** A builder who also dismantles and paints. */
struct FWorker : FTestBuilder
{
	using FTestBuilder::FTestBuilder;

	static UKRBuildGunStateDismantle& DismantlerOf(const AKRBuildGun& Gun)
	{
		return *CastChecked<UKRBuildGunStateDismantle>(Gun.GetBuildGunStateFor(EBuildGunState::BGS_DISMANTLE));
	}
	UKRBuildGunStateDismantle& Dismantler() const { return DismantlerOf(Gun()); }
	UKRBuildGunStatePaint& Painter() const { return *Gun().GetPaintState(); }

	UKRInventoryComponent& Inventory() const { return *ServerCharacter->GetInventory(); }
	FGoods Carried() const { return FGoods::Of(Inventory()); }
	void Give(const FGoods& Goods) const
	{
		FTestBuilder::Give(TEXT("Items/Desc_Clay"), Goods.Clay);
		FTestBuilder::Give(TEXT("Items/Desc_TinPlate"), Goods.TinPlate);
	}
	void FillInventory() const { FTestBuilder::Give(TEXT("Items/Desc_TinOre"), 1000000); }

	EOutlineColor OutlineOf(const AActor* Actor) const { return Character->GetOutline()->GetOutlineStateColorForActor(Actor); }
};

/** Plays on a server whose players stand in a ring of building spots, none of which hides another. All paints are unlocked. */
class FYardFixture : public FBuildingFixture
{
protected:
	static constexpr int32 NumSpots = 12;
	/** How long the helpers wait for a message to cross the line. */
	static constexpr double Lag = 0.1;

	virtual ~FYardFixture() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	FTestWorld& OpenYard(ENetMode NetMode = NM_DedicatedServer)
	{
		Server = &Open(NetMode == NM_ListenServer ? TEXT("?listen") : TEXT(""), { NetMode });
		AKRSchematicManager::Get(Server->Get())->GiveAccessToSchematic(LoadContentClass(TEXT("Progression/Milestone_Paintwork")), nullptr, false, true);
		return *Server;
	}

	/** Lets a client join, and take his gun out with the dismantle key. */
	FWorker& Hire(const TCHAR* Name = TEXT("Ada")) { return Equip(OpenClient(Server ? *Server : OpenYard(), FString(TEXT("?Name=")) + Name)); }

	/** Opens a game whose own player takes his gun out. */
	FWorker& PlayAlone(ENetMode NetMode = NM_Standalone)
	{
		FString Error;
		OpenYard(NetMode).GetGameInstance()->CreateLocalPlayer(0, Error, true);
		return Equip(*Server);
	}

	static FVector Spot(int32 Index) { return FRotator(0, 360.0 / NumSpots * Index, 0).Vector() * 1000.0; }

	/** Builds a piece of Content/Architecture on the server, for nothing. Returns null for a lightweight one. */
	AKRBuildable* Put(const FString& Name, int32 SpotIndex, double Yaw = 0.0)
	{
		AKRBuildable* const Building = SpawnBuildable(*Server, ArchitectureClass(Name), FTransform(FRotator(0, Yaw, 0), Spot(SpotIndex)),
			[&Name](AKRBuildable& New) { New.SetBuiltWithRecipe(ArchitectureRecipe(Name)); });
		return IsValid(Building) ? Building : nullptr;
	}

	/** Describes what stands on a spot by its class and paint, such as "TinPlinth Swatch_Slot0 Material_Tin"; empty for nothing. */
	static FString Describe(UWorld* World, int32 SpotIndex)
	{
		FString Text;
		const auto Add = [&Text](const UClass* Class, const FFactoryCustomizationData& Paint)
		{
			for (const UClass* const Each :
				{ const_cast<UClass*>(Class), Paint.SwatchDesc.Get(), Paint.PatternDesc.Get(), Paint.MaterialDesc.Get(), Paint.SkinDesc.Get() })
			{
				Text += Each ? Each->GetName().LeftChop(2).Replace(TEXT("Build_"), TEXT("")) + TEXT(" ") : FString();
			}
		};
		const auto IsOnSpot = [SpotIndex](const FVector& Location) { return FVector::Dist2D(Location, Spot(SpotIndex)) < 200.0; };

		for (TActorIterator<AKRBuildable> It(World); It; ++It)
		{
			if (IsOnSpot(It->GetActorLocation()) && !It->GetIsLightweightTemporary() && !It->GetIsDismantled() && !It->IsDissolving())
			{
				Add(It->GetClass(), It->GetCustomizationData_Native());
			}
		}
		for (const auto& Entry : LightweightsOf(World).GetAllRuntimeInstanceData())
		{
			for (const FRuntimeBuildableInstanceData& Lightweight : Entry.Value)
			{
				if (Lightweight.IsValid() && IsOnSpot(Lightweight.Transform.GetLocation()))
				{
					Add(Entry.Key, Lightweight.CustomizationData);
				}
			}
		}
		return Text.TrimEnd();
	}
	FString OnSpot(int32 SpotIndex) const { return Describe(*Server, SpotIndex); }

	/** Turns the player's view to a point, and waits until the server looks there too. */
	void LookAt(const FWorker& Worker, const FVector& Target)
	{
		Worker.LookAt(Target);
		Advance(Lag);
	}
	void Aim(const FWorker& Worker, int32 SpotIndex) { LookAt(Worker, Spot(SpotIndex) + FVector(0, 0, 50)); }
	void AimAtSky(const FWorker& Worker) { LookAt(Worker, FVector(100, 0, 5000)); }

	/** Holds primary fire, and waits for the server's answer. */
	void Fire(const FWorker& Worker, double Seconds = DefaultStep)
	{
		Worker.Keys.Press(EKeys::LeftMouseButton);
		Advance(Seconds);
		Worker.Keys.Release(EKeys::LeftMouseButton);
		Advance(0.1 + 2 * Lag);
	}
	void FireToDismantle(const FWorker& Worker) { Fire(Worker, Worker.Dismantler().mActionDelay + 0.1); }

	/** Passes over the spots with the multi-dismantle key held. */
	void Sweep(const FWorker& Worker, const TArray<int32>& Spots)
	{
		Aim(Worker, Spots[0]);
		Worker.Keys.Press(EKeys::LeftControl);
		for (const int32 Index : Spots)
		{
			Aim(Worker, Index);
		}
		Worker.Keys.Release(EKeys::LeftControl);
		Advance(0.1 + 2 * Lag);
	}

	/** Takes up a paint by the name of its descriptor, as the menu does. */
	void Choose(const FWorker& Worker, const FString& LookName)
	{
		Worker.Gun().GotoPaintState(Look(TEXT("Recipe_") + LookName), true);
		Advance(0.1 + Lag);
	}
	void Paint(const FWorker& Worker, const FString& LookName, int32 SpotIndex)
	{
		Choose(Worker, LookName);
		Aim(Worker, SpotIndex);
		Fire(Worker);
	}

	FGoods InCrates() const
	{
		FGoods Goods;
		for (TActorIterator<AKRCrate> It(*Server); It; ++It)
		{
			Goods = Goods + FGoods::Of(*It->GetInventory());
		}
		return Goods;
	}

	FTestWorld* Server = nullptr;

private:
	FWorker& Equip(FTestWorld& World)
	{
		Advance(1.0);
		FWorker& Worker = Workers.emplace_back(*this, *Server, World, FVector(200, 200, 0) * Workers.size());
		Worker.Keys.Tap(EKeys::X);
		EXPECT_TRUE(AdvanceUntil([&Worker] { return Worker.ServerGun().IsInState(EBuildGunState::BGS_DISMANTLE); }, 5.0));
		Advance(0.2);
		return Worker;
	}

	std::deque<FWorker> Workers;
};
