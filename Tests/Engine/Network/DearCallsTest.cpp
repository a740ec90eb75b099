// Calls that let the server build, dismantle, load or search, in worlds where that takes long. FCallAllowance lets them wait for their turn.

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintRemoteCallObject.h"
#include "Blueprints/KRBlueprintSettings.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Builders.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Equipment/KRBuildGunDismantle.h"
#include "FloodFixture.h"
#include "Hologram/KRBlueprintHologram.h"
#include "Progression/KRRecipeManager.h"
#include "TruckPaths.h"

namespace
{
	class FDearCalls : public FFloodFixture
	{
	public:
		/** Sends a call from the attacker's client. Each gets the next index. */
		using FCall = TFunction<void(int32 Index)>;

		FDearCalls() { StateOf(Server, TEXT("Eve"))->SetNoBuildCost(true); }

		FCall LoadIntoDesigner()
		{
			SaveBlueprint(BuildMachines(100));
			return [this, Designer = PutDesigner()](int32) { Blueprints().Server_LoadBlueprintInDesigner(Designer, &Controller(), BlueprintName); };
		}

		FCall LoadAndClearDesigner()
		{
			return [this, Load = LoadIntoDesigner(), Designer = PutDesigner()](int32 Index)
			{ Index % 2 ? Blueprints().Server_ClearBlueprintDesigner(Designer, &Controller()) : Load(Index); };
		}

		FCall PeekAtManyBuildings()
		{
			return [this, Actors = BuildForAttacker(2000)](int32) { Dismantler().Server_PeekAtDismantleRefund(Actors, false); };
		}

		FCall PeekAtOneBuildingManyTimes()
		{
			constexpr int32 MostInOneCall = 65'535;
			TArray<AActor*> Actors;
			Actors.Init(BuildForAttacker(1, TEXT("Machines/Build_Granary"))[0], MostInOneCall);
			UKRInventoryComponent* const Inventory = FindActor<AKRBuildable>(Server)->FindComponentByClass<UKRInventoryComponent>();
			Inventory->Resize(500);
			Inventory->AddStack(FInventoryStack(1'000'000, LoadContentClass(TEXT("Items/Desc_TinPlate"))), true);
			return [this, Actors](int32) { Dismantler().Server_PeekAtDismantleRefund(Actors, false); };
		}

		FCall DismantleManyBuildings()
		{
			return [this, Actors = BuildForAttacker(2000)](int32) { Dismantler().Server_DismantleActors(Actors, {}); };
		}

		FCall LoadPaths()
		{
			AKRWheeledVehicle* const Truck = SpawnTruck(Server, Site + FVector(0, 0, 100));
			for (int32 Index = 0; Index < 40; ++Index)
			{
				Truck->Server_LoadPath(LayRoundPath(Server, Site + FVector(Index % 8, Index / 8, 0) * 3000, 10'000, 60));
				Truck->Server_SavePath(FString::FromInt(Index));
			}
			EXPECT_TRUE(Truck->DriverEnter(CastChecked<AKRCharacterPlayer>(StateOf(Server, TEXT("Eve"))->GetPawn())));
			Advance(3);
			TArray<AKRDrivingTargetList*> Paths;
			for (TActorIterator<AKRDrivingTargetList> It(Attacker); It; ++It)
			{
				Paths.Add(*It);
			}
			EXPECT_EQ(Paths.Num(), 40);
			return [this, Paths](int32 Index) { CastChecked<AKRWheeledVehicle>(Controller().GetPawn())->Server_LoadPath(Paths[Index % 2]); };
		}

		FCall ToggleLights()
		{
			BuildMachines(3000);
			BuildMachines(50, TEXT("Power/Build_YardLamp"));
			return [this](int32) { CastChecked<AKRCharacterPlayer>(Controller().GetPawn())->Server_ToggleLightsInRadius(MAX_flt, 0.5f); };
		}

		/** Takes a blueprint up 50 times at once. The server makes a new preview each time. */
		FCall TakeUpBlueprint()
		{
			return [Gun = &HoldLargeBlueprint().Gun()](int32)
			{
				for (int32 Count = 0; Count < 50; ++Count)
				{
					Gun->Server_GotoBuildState(UKRBlueprintSettings::Get()->mBlueprintRecipeClass.Get());
				}
			};
		}

		/** Sends the next blueprint while the last one is still being placed. */
		FCall PlaceBlueprints()
		{
			return [State = &HoldLargeBlueprint().BuildState()](int32 Index)
			{
				constexpr int32 NumInRow = 8;
				State->GetHologram()->SetActorLocation(FVector(Index % NumInRow - 4, Index / NumInRow - 4, 0) * 10'000.0);
				State->SendConstructRequest();
			};
		}

	protected:
		/** Builds machines in a square, and unlocks their recipe. */
		TArray<AKRBuildable*> BuildMachines(int32 Num, const TCHAR* Package = TEXT("Machines/Build_Smelter"))
		{
			UClass* const Recipe = LoadContentClass(FString(Package).Replace(TEXT("Build_"), TEXT("Recipe_")));
			AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(Recipe);
			TArray<AKRBuildable*> Machines;
			const int32 Side = FMath::CeilToInt32(FMath::Sqrt(double(Num)));
			for (int32 Index = 0; Index < Num; ++Index)
			{
				Machines.Add(SpawnBuilding(Server, LoadContentClass(Package), FTransform(Site + FVector(Index % Side, Index / Side, 0) * 450.0),
					[Recipe](AKRBuildable& New) { New.SetBuiltWithRecipe(Recipe); }));
			}
			return Machines;
		}

	private:
		static constexpr const TCHAR* BlueprintName = TEXT("Grid");
		const FVector Site = FVector(5000, 5000, 0);

		AKRPlayerController& Controller() const { return *CastChecked<AKRPlayerController>(Attacker.GetPlayer()); }
		UKRBlueprintRemoteCallObject& Blueprints() const { return *UKRRemoteCallObject::GetOfFirstPlayer<UKRBlueprintRemoteCallObject>(Attacker); }
		UKRBuildGunStateDismantle& Dismantler() const
		{
			const AKRBuildGun* const Gun = CastChecked<AKRCharacterPlayer>(Controller().GetPawn())->GetBuildGun();
			return *CastChecked<UKRBuildGunStateDismantle>(Gun->GetBuildGunStateFor(EBuildGunState::BGS_DISMANTLE));
		}

		/** Builds machines, and lets the attacker take his gun out to dismantle them. Returns them as his client knows them. */
		TArray<AActor*> BuildForAttacker(int32 Num, const TCHAR* Package = TEXT("Machines/Build_Smelter"))
		{
			BuildMachines(Num, Package);
			CastChecked<AKRCharacterPlayer>(Controller().GetPawn())->HotKeyDismantle();
			TArray<AActor*> Known;
			const auto KnowsAll = [&]
			{
				Known.Reset();
				for (TActorIterator<AKRBuildable> It(Attacker); It; ++It)
				{
					Known.Add(*It);
				}
				return Known.Num() == Num && Dismantler().IsActive();
			};
			EXPECT_TRUE(AdvanceUntil(KnowsAll, 60));
			return Known;
		}

		void SaveBlueprint(const TArray<AKRBuildable*>& Buildings)
		{
			FBlueprintRecord Record;
			Record.BlueprintName = BlueprintName;
			FBlueprintHeader Header;
			const FTransform Middle((Buildings[0]->GetActorLocation() + Buildings.Last()->GetActorLocation()) / 2);
			AKRBlueprintSubsystem* const Subsystem = AKRBlueprintSubsystem::Get(Server.Get());
			EXPECT_TRUE(Subsystem->WriteBlueprintToArchive(Record, Middle, Buildings, FIntVector(6), Header));
			Subsystem->CreateBlueprintDescriptor(Record, Header, true);
		}

		/** Lets the attacker take up a blueprint of many machines. */
		FTestBuilder HoldLargeBlueprint()
		{
			SaveBlueprint(BuildMachines(400));
			EXPECT_TRUE(AdvanceUntil([&] { return AKRBlueprintSubsystem::Get(Attacker.Get())->FindBlueprintDescriptor(BlueprintName); }, 20));
			const FTestBuilder Builder(*this, Server, Attacker, Site);
			Builder.Character->HotKeyBlueprint(BlueprintName);
			EXPECT_TRUE(AdvanceUntil([&] { return Cast<AKRBlueprintHologram>(Builder.Hologram()) && Builder.ServerHologram(); }, 10));
			return Builder;
		}

		/** Returns the only designer as the attacker's client knows it. */
		AKRBuildableBlueprintDesigner* PutDesigner()
		{
			const FVector Place = Site + FVector(0, -6000, 0);
			if (!FindBuildableAt(Server, Place))
			{
				SpawnBuilding(Server, TEXT("Blueprints/Build_DraftingHall"), Place);
				Advance(3);
			}
			return FindBuildingAt<AKRBuildableBlueprintDesigner>(Attacker, Place);
		}
	};

	struct FDearCall
	{
		const char* Name;
		int32 NumPerSecond; // as many as the line of a client carries
		/** Makes the world in which the call takes long. */
		FDearCalls::FCall (FDearCalls::*Prepare)();
	};

	void PrintTo(const FDearCall& Call, std::ostream* Stream) { *Stream << Call.Name; }

	const FDearCall DearCallsOfClients[] = {
		{ "LoadIntoDesigner", 300, &FDearCalls::LoadIntoDesigner },
		{ "LoadAndClearDesigner", 300, &FDearCalls::LoadAndClearDesigner },
		{ "PeekAtManyBuildings", 60, &FDearCalls::PeekAtManyBuildings },
		{ "PeekAtOneBuildingManyTimes", 3, &FDearCalls::PeekAtOneBuildingManyTimes },
		{ "DismantleManyBuildings", 60, &FDearCalls::DismantleManyBuildings },
		{ "LoadPaths", 3000, &FDearCalls::LoadPaths },
		{ "ToggleLights", 3000, &FDearCalls::ToggleLights },
		{ "TakeUpBlueprint", 1, &FDearCalls::TakeUpBlueprint },
		{ "PlaceBlueprints", 30, &FDearCalls::PlaceBlueprints },
	};
}

class FDearCallsOfOneClient : public FDearCalls, public testing::WithParamInterface<FDearCall>
{};

INSTANTIATE_TEST_SUITE_P(Each, FDearCallsOfOneClient, testing::ValuesIn(DearCallsOfClients), [](const auto& Info) { return std::string(Info.param.Name); });

TEST_P(FDearCallsOfOneClient, LeaveTheOthersTheirAnswers)
{
	const FCall Call = (this->*GetParam().Prepare)();
	constexpr int32 NumFrames = 60;
	int32 NumCalls = 0;
	const double Longest = MeasureLongestWait(5.0,
		[&](int32 Frame)
		{
			while (Frame < NumFrames && NumCalls <= Frame * DefaultStep * GetParam().NumPerSecond)
			{
				Call(NumCalls++);
			}
		});
	EXPECT_TRUE(Attacker.GetPlayer());
	EXPECT_LT(Longest, 0.5);
}

TEST_F(FDearCalls, ThatHaveBuiltAndDismantledManyMachinesLeaveTheOthersTheirAnswers)
{
	for (AKRBuildable* const Machine : BuildMachines(1000))
	{
		IKRDismantleInterface::Execute_Dismantle(Machine);
	}
	EXPECT_LT(MeasureLongestWait(5.0, [](int32) {}), 0.5);
}
