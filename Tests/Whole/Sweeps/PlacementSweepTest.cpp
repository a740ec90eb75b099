#include "Buildables/KRBuildableWire.h"
#include "Hologram/KRSplineHologram.h"
#include "Hologram/KRConveyorLiftHologram.h"
#include "Hologram/KRConveyorAttachmentHologram.h"
#include "Hologram/KRPipeAttachmentHologram.h"
#include "Hologram/KRPipePartHologram.h"
#include "Hologram/KRResourceExtractorHologram.h"
#include "Resources/KRResourceNodeFrackingSatellite.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Equipment/KRBuildGunDismantle.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "Lightweights.h"
#include "Math/RandomStream.h"
#include "NetworkAudit.h"
#include "Picture.h"
#include "PlacementStages.h"
#include "Power/KRCircuitConnectionComponent.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "RemoteBuilders.h"
#include "SweepFixture.h"
#include "UObject/Package.h"
#include "UObject/UObjectHash.h"
#include "Walkers.h"
#include "SeedOf.h"

#include <map>

namespace
{
	/** The native hologram classes that no building of the content uses, with the reason. */
	const TMap<FString, const TCHAR*> HologramsWithoutABuilding = {
		{ TEXT("KRBlueprintHologram"), TEXT("It places a blueprint, which is no building class.") },
		{ TEXT("KRBuildableDroneHologram"), TEXT("It places a vehicle, which is no building class.") },
		{ TEXT("KRRailroadVehicleHologram"), TEXT("It places a vehicle, which is no building class.") },
		{ TEXT("KRWheeledVehicleHologram"), TEXT("It places a vehicle, which is no building class.") },
	};

	/** The buildings that nobody can place by themselves, with the reason. */
	const TMap<FString, const TCHAR*> BuildingsOfOthers = {
		{ TEXT("Build_PointsLever_C"), TEXT("It comes with the track that forms its switch.") },
	};

	/** Numbers of items by the name of their class. None is 0. */
	using FItems = std::map<std::string, int32>;

	void AddItems(FItems& Items, const std::string& Name, int32 Num)
	{
		if ((Items[Name] += Num) == 0)
		{
			Items.erase(Name);
		}
	}

	FItems operator-(FItems Items, const FItems& Taken)
	{
		for (const auto& [Name, Num] : Taken)
		{
			AddItems(Items, Name, -Num);
		}
		return Items;
	}

	FItems ToItems(const TArray<FItemAmount>& Amounts)
	{
		FItems Items;
		for (const FItemAmount& Amount : Amounts)
		{
			AddItems(Items, TCHAR_TO_UTF8(*Amount.ItemClass->GetName()), Amount.Amount);
		}
		return Items;
	}

	UClass* GetNativeHologramClass(UClass* BuildingClass)
	{
		UClass* Class = GetDefault<AKRBuildable>(BuildingClass)->mHologramClass;
		while (Class && !Class->IsNative())
		{
			Class = Class->GetSuperClass();
		}
		return Class;
	}

	bool NeedsResource(UClass* BuildingClass) { return GetNativeHologramClass(BuildingClass)->IsChildOf<AKRResourceExtractorHologram>(); }

	bool CanLinkWhenBuilt(UClass* BuildingClass)
	{
		const UClass* const Hologram = GetNativeHologramClass(BuildingClass);
		return Hologram->IsChildOf<AKRSplineHologram>() || Hologram->IsChildOf<AKRConveyorLiftHologram>()
			|| Hologram->IsChildOf<AKRConveyorAttachmentHologram>() || Hologram->IsChildOf<AKRPipeAttachmentHologram>()
			|| Hologram->IsChildOf<AKRPipePartHologram>();
	}

	int32 CountStanding(UWorld* World, UClass* Class)
	{
		int32 Num = FindStandingBuildings(World).FilterByPredicate([Class](const AActor* Building) { return Building->GetClass() == Class; }).Num();
		for (const FRuntimeBuildableInstanceData& Lightweight : FindLightweights(World, Class))
		{
			Num += Lightweight.IsValid();
		}
		return Num;
	}

	/** Checks that neither items nor fluids jump from a port of the building to one far away. */
	template<class TPort> void ExpectShortLinks(const AKRBuildable& Building)
	{
		for (const TPort* const Port : TInlineComponentArray<TPort*>(&Building))
		{
			if (const TPort* const Other = Port->GetConnection())
			{
				EXPECT_LT(FVector::Dist(Port->GetComponentLocation(), Other->GetComponentLocation()), 1500.0) << TCHAR_TO_UTF8(*Port->GetPathName());
			}
		}
	}

	void ExpectShortTrackJoints(const AKRBuildable& Building)
	{
		for (const UKRRailroadTrackConnectionComponent* const End : TInlineComponentArray<UKRRailroadTrackConnectionComponent*>(&Building))
		{
			for (const UKRRailroadTrackConnectionComponent* const Other : End->GetConnections())
			{
				EXPECT_LT(FVector::Dist(End->GetComponentLocation(), Other->GetComponentLocation()), 30.0) << TCHAR_TO_UTF8(*End->GetPathName());
			}
		}
	}

	void FlipBit(FConstructHologramMessage& Message, int32 Bit) { Message.SerializedHologramData[Bit / 8] ^= 1 << Bit % 8; }
}

using HologramSweep = FSweepFixture;

TEST_F(HologramSweep, EveryHologramClassThatIsMoreThanABaseHasABuildingWithARecipe)
{
	TSet<UClass*> Used;
	for (UClass* const Building : BuildingClasses)
	{
		if (GetRecipeOf(Building))
		{
			EXPECT_TRUE(GetNativeHologramClass(Building)) << TCHAR_TO_UTF8(*Building->GetName()) << " has a recipe, but no hologram class.";
			Used.Add(GetNativeHologramClass(Building));
		}
	}
	const auto GetNativeClassesBelow = [](const UClass* Base)
	{
		TArray<UClass*> Classes;
		GetDerivedClasses(Base, Classes);
		return Classes.FilterByPredicate([](const UClass* Class) { return Class->GetPathName().StartsWith(TEXT("/Script/Tessellaris.")); });
	};
	for (UClass* const Class : GetNativeClassesBelow(AKRHologram::StaticClass()))
	{
		const bool bIsExcused = HologramsWithoutABuilding.Contains(Class->GetName());
		EXPECT_TRUE(Used.Contains(Class) ? !bIsExcused : bIsExcused || !GetNativeClassesBelow(Class).IsEmpty()) << TCHAR_TO_UTF8(*Class->GetName());
	}
}

/** A client who has all recipes and enough of every item tries the buildings of one slice on every stage. */
class PlacementSweep : public TSlicedSweep<FSweepFixture>
{
public:
	void SetUp() override
	{
		Server = &Open();
		Client = &JoinAt(*Server, FVector::ZeroVector);
		Builder = CastChecked<AKRCharacterPlayer>(GetServerController(*Client)->GetPawn());
		for (UClass* const Building : BuildingClasses)
		{
			if (UClass* const Recipe = GetRecipeOf(Building))
			{
				AKRRecipeManager::Get(Server->Get())->AddAvailableRecipe(Recipe);
				for (const FItemAmount& Ingredient : GetDefault<UKRRecipe>(Recipe)->GetOwnIngredients())
				{
					Stock.AddUnique(Ingredient.ItemClass);
				}
			}
		}
		// A vent takes an extractor only once it has been under pressure.
		for (TActorIterator<AKRResourceNodeFrackingSatellite> It(*Server); It; ++It)
		{
			It->Factory_SetActive(true);
		}
		Guns.OnServer = ATestBuildGun::GiveTo(Builder);
		Advance(2.0);
		Guns.Gun = CastChecked<ATestBuildGun>(FindOnClient(*Client, Guns.OnServer));
	}

	void Restock(AKRCharacterPlayer* Player) const
	{
		Player->GetInventory()->Resize(200);
		Player->GetInventory()->Empty();
		for (UClass* const Item : Stock)
		{
			Player->GetInventory()->AddStack(FInventoryStack(10 * UKRItemDescriptor::GetStackSize(Item), Item));
		}
	}

	FItems GetCarried() const
	{
		TArray<FInventoryStack> Stacks;
		Builder->GetInventory()->GetInventoryStacks(Stacks);
		FItems Items;
		for (const FInventoryStack& Stack : Stacks)
		{
			AddItems(Items, TCHAR_TO_UTF8(*Stack.Item.ItemClass->GetName()), Stack.NumItems);
		}
		return Items;
	}

	void Replicate() { Advance(0.4, 0.1f); }

	/**
	 * Takes all build steps on the client, with a fresh hologram that is scrolled by so many notches before each step. Returns whether the placement is complete
	 * and valid.
	 */
	bool Place(UClass* Recipe, const TArray<FStageAim>& Aims, TSubclassOf<UKRBuildGunModeDescriptor> Mode = nullptr, int32 NumNotches = 0) const
	{
		for (ATestBuildGun* const Gun : { Guns.Gun, Guns.OnServer })
		{
			Gun->Hold(*Recipe->GetOutermost()->GetName());
			Gun->SetCurrentBuildGunMode(Mode ? Mode.Get() : Gun->GetHologram()->GetDefaultBuildGunMode().Get());
		}
		const auto CanGoOnWith = [this](const FStageAim& Aim)
		{
			// Some holograms follow their own children or tangents one frame late.
			for (int32 Frame = 0; Frame < 2; ++Frame)
			{
				Guns.Gun->AimAt(Stage->Origin + Aim.Target, Stage->Origin + Aim.Target + Aim.EyeOffset);
			}
			return Guns.GetHologram()->CanTakeNextBuildStep();
		};
		constexpr int32 MaxSteps = 8;
		for (int32 Step = 0; Step < MaxSteps; ++Step)
		{
			if (NumNotches != 0)
			{
				Guns.GetHologram()->Scroll(NumNotches);
			}
			if (!(Step > 0 && CanGoOnWith(Aims.Last())) && !CanGoOnWith(Aims[0]))
			{
				return false;
			}
			if (Guns.Click())
			{
				return Guns.GetHologram()->CanConstruct();
			}
		}
		return false;
	}

	TArray<TSubclassOf<UKRBuildGunModeDescriptor>> GetModes(UClass* Recipe) const
	{
		TArray<TSubclassOf<UKRBuildGunModeDescriptor>> Modes;
		Guns.Gun->Hold(*Recipe->GetOutermost()->GetName())->GetSupportedBuildModes(Modes);
		Modes.SetNum(FMath::Max(Modes.Num(), 1));
		return Modes;
	}

	/** Lets the player dismantle all that stands, in one request. Returns the refund. */
	FItems DismantleAll(const AKRBuildGun& Gun)
	{
		const FItems Before = GetCarried();
		TArray<FDismantleLightweightBundle> Bundles;
		for (const auto& [Class, Lightweights] : LightweightsOf(Gun.GetWorld()).GetAllRuntimeInstanceData())
		{
			FDismantleLightweightBundle& Bundle = Bundles.AddDefaulted_GetRef();
			Bundle.BuildableClass = Class;
			for (int32 Index = 0; Index < Lightweights.Num(); ++Index)
			{
				Bundle.RemovalIndices.Add(Index);
			}
		}
		const TArray<AActor*> Actors(FindStandingBuildings(Gun.GetWorld()));
		CastChecked<UKRBuildGunStateDismantle>(Gun.GetBuildGunStateFor(EBuildGunState::BGS_DISMANTLE))->Server_DismantleActors(Actors, Bundles);
		Advance(0.8, 0.2f);
		for (AKRBuildable* const Left : FindStandingBuildings(*Server))
		{
			ADD_FAILURE() << TCHAR_TO_UTF8(*Left->GetName()) << " is not dismantled.";
			Left->Destroy();
		}
		return GetCarried() - Before;
	}
	FItems DismantleAllFromClient() { return DismantleAll(*Guns.Gun); }

	void BuildStage()
	{
		Restock(Builder);
		for (const FPlacementStage::FProp& Prop : Stage->Props)
		{
			Build(*Server, LoadContentClass(Prop.Package), Stage->Origin + Prop.Location);
		}
		Replicate();
		if (Stage->LineRecipe)
		{
			ASSERT_TRUE(Place(LoadContentClass(Stage->LineRecipe), Stage->LineAims)) << TCHAR_TO_UTF8(*ReasonsOf(Guns.GetHologram()));
			LinePrice = ToItems(Guns.GetHologram()->GetCost(false));
			Guns.Gun->RequestBuild();
			Replicate();
		}
		const TArray<AKRBuildableWire*> Wires = FindStanding<AKRBuildableWire>(*Server);
		LaidWire = Wires.IsEmpty() ? nullptr : Wires[0];
	}

	/** Returns the price of the stage's wire if a pole has split it. The player pays for two new wires then, and gets the old one refunded. */
	FItems GetPriceOfSplitWire(bool bWasUpgrade) const
	{
		return !LaidWire.IsExplicitlyNull() && !FHologramHelpers::IsStanding(LaidWire.Get()) && !bWasUpgrade ? LinePrice : FItems();
	}

	/**
	 * Returns the price of the shortest piece of the stage's line. Each piece rounds its own price, so whoever cuts the line close to an end gains that much.
	 */
	FItems GetUnitOfLine() const
	{
		return Stage->LineRecipe ? ToItems(GetDefault<UKRRecipe>(LoadContentClass(Stage->LineRecipe))->GetOwnIngredients()) : FItems();
	}

	/** Calls a function for each class of the slice and each build mode that a stage accepts. The function builds the placement and clears the stage. */
	void ForEachPlacement(TFunctionRef<void(UClass* Class)> Function, const TFunction<bool(UClass* Class)>& Filter = nullptr)
	{
		const auto IsPlaceable = [&](UClass* Class)
		{ return GetRecipeOf(Class) && !BuildingsOfOthers.Contains(Class->GetName()) && (!Filter || Filter(Class)); };
		const TArray<UClass*> Classes = TakeSlice(BuildingClasses.FilterByPredicate(IsPlaceable));
		TSet<UClass*> Placed;
		for (const FPlacementStage& Each : GetPlacementStages())
		{
			SCOPED_TRACE(TCHAR_TO_UTF8(Each.Name));
			Stage = &Each;
			FWalkerFixture::Place(Builder, Stage->Origin + FVector(-2500, -3500, 0));
			Advance(1.0, 0.1f);
			BuildStage();
			StageRefund = DismantleAllFromClient();
			BuildStage();
			for (UClass* const Class : Stage->bIsResource ? Classes.FilterByPredicate(&NeedsResource) : Classes)
			{
				for (const TSubclassOf<UKRBuildGunModeDescriptor>& Mode : GetModes(GetRecipeOf(Class)))
				{
					if (Place(GetRecipeOf(Class), Stage->Aims, Mode))
					{
						SCOPED_TRACE(TCHAR_TO_UTF8(*(Class->GetName() + TEXT(" in the mode ") + GetNameSafe(Mode))));
						Placed.Add(Class);
						Function(Class);
						BuildStage();
					}
				}
			}
			DismantleAllFromClient();
		}
		for (UClass* const Class : Classes)
		{
			EXPECT_TRUE(Placed.Contains(Class)) << "No stage accepts " << TCHAR_TO_UTF8(*Class->GetName());
		}
	}

	/** Lets no datagram through for some seconds, as a line does that breaks. */
	void BreakLine(double Seconds)
	{
		NetSockets::SetLocalConditions({ .Loss = 1.0 });
		Advance(Seconds, 0.1f);
		NetSockets::SetLocalConditions({});
		Advance(1.0, 0.1f);
	}

	/** Returns what the server would build if the player of these guns aimed a building at the place. It is empty if he cannot build it. */
	FPicture GetOffer(const FRemoteBuilder& Player, const TCHAR* Recipe, const FVector& Target, const FVector& Eye)
	{
		const TGuardValue<FRemoteBuilder> Hands(Guns, Player);
		const FVector Aim = Target - Stage->Origin;
		const bool bIsPlaced = Place(LoadContentClass(Recipe), { { Aim, Eye - Target }, { Aim + (Eye - Target).GetSafeNormal2D() * 900.0 } });
		if (bIsPlaced && Player.Gun != Player.OnServer)
		{
			EXPECT_TRUE(Player.OnServer->Receive(MakeMessage()));
		}
		// The meshes that help to aim are not built.
		return GetPicture(bIsPlaced ? Player.OnServer->GetHologram() : nullptr)
			.FilterByPredicate([](const auto& Part) { return !Part.Key.Contains(TEXT("Mesh")); });
	}

	/** Lets the server read a message of the client without building it. Returns false if the message is malformed. */
	bool Receive(FConstructHologramMessage Message) const
	{
		Message.UpgradeActor = Cast<AActor>(FindOnServer(*Client, Message.UpgradeActor));
		return Guns.OnServer->Receive(Message);
	}
	bool IsAccepted(const FConstructHologramMessage& Message) const { return Receive(Message) && Guns.OnServer->GetHologram()->CanConstruct(); }

	/** Returns the client's message for the hologram in hand, once the server can resolve all that it names. */
	FConstructHologramMessage MakeMessage()
	{
		const FConstructHologramMessage Message = Guns.Gun->MakeMessage();
		// The paths of objects travel with the next remote call.
		Guns.Gun->GetBuildState()->Server_ChangeGuideLinesSnapMode(false);
		Advance(0.1, 0.05f);
		return Message;
	}

	/** Sends a forged message that is not malformed, checks what the server makes of it, and clears the stage. */
	void RequestAndExpectNoHarm(const FConstructHologramMessage& Forged)
	{
		const FItems Before = GetCarried();
		Guns.Gun->GetBuildState()->Server_ConstructHologram(Forged.ConstructionID, Forged);
		Replicate();
		ASSERT_TRUE(GetServerController(*Client));
		EXPECT_TRUE(NetworksMatchConnections(*Server));
		for (const AKRBuildable* const Building : FindStandingBuildings(*Server))
		{
			EXPECT_FALSE(Building->GetActorTransform().ContainsNaN());
			ExpectFiniteSavedValues(Building);
			ExpectShortLinks<UKRFactoryConnectionComponent>(*Building);
			ExpectShortLinks<UKRPipeConnectionComponentBase>(*Building);
			ExpectShortTrackJoints(*Building);
		}
		const FItems Paid = Before - GetCarried();
		// The building may stand out of the client's sight.
		const FItems Gain = DismantleAll(*Guns.OnServer) - StageRefund - Paid;
		EXPECT_TRUE(Gain.empty() || Gain == GetUnitOfLine()) << testing::PrintToString(Gain) << " was gained.";
	}

	FTestWorld* Server = nullptr;
	FTestWorld* Client = nullptr;
	/** The client's character on the server. */
	AKRCharacterPlayer* Builder = nullptr;
	FRemoteBuilder Guns;
	/** The items that buildings cost. */
	TArray<UClass*> Stock;
	const FPlacementStage* Stage = nullptr;
	/** What the current stage gives back when nothing is built on it. */
	FItems StageRefund;
	/** The wire of the current stage, if it has one, and what its line has cost. */
	TWeakObjectPtr<AKRBuildableWire> LaidWire;
	FItems LinePrice;
};

INSTANTIATE_TEST_SUITE_P(Slice, PlacementSweep, testing::Range(0, NumSweepSlices));

TEST_P(PlacementSweep, AClientPlacesEveryBuildingAndDismantlesItForExactlyItsCost)
{
	FLogLines Log;
	const auto BuildAndDismantle = [&](UClass* Class)
	{
		const FItems Price = ToItems(Guns.GetHologram()->GetCost(true));
		const bool bIsUpgrade = Guns.GetHologram()->GetUpgradedActor() != nullptr;
		const int32 NumBefore = CountStanding(*Server, Class);
		const FItems Before = GetCarried();
		Guns.Gun->RequestBuild();
		Replicate();

		const FItems Paid = Before - GetCarried();
		EXPECT_GT(CountStanding(*Server, Class), NumBefore);
		EXPECT_EQ(CountStanding(*Client, Class), CountStanding(*Server, Class));
		EXPECT_TRUE(NetworksMatchConnections(*Server));
		const FItems Expected = Price - GetPriceOfSplitWire(bIsUpgrade);
		EXPECT_TRUE(bIsUpgrade || Paid == Expected) << testing::PrintToString(Paid) << " was paid, not " << testing::PrintToString(Expected);
		EXPECT_EQ(DismantleAllFromClient() - StageRefund, Paid);
		EXPECT_EQ(CountStanding(*Client, Class), 0);
		EXPECT_EQ(DescribeWarnings(Log), FString());
		Log.Clear();
	};
	ForEachPlacement(BuildAndDismantle);
}

TEST_P(PlacementSweep, ASecondClickBuildsNothingTwice)
{
	const auto ClickTwice = [this](UClass* Class)
	{
		// On a slow line, the client offers the same placement again before he sees what he has built.
		Guns.Gun->RequestBuild();
		Replicate();
		const int32 NumStanding = CountStanding(*Server, Class);
		const FItems Carried = GetCarried();
		Guns.Gun->RequestBuild();
		Replicate();
		EXPECT_EQ(CountStanding(*Server, Class), NumStanding);
		EXPECT_EQ(GetCarried(), Carried);
		DismantleAllFromClient();
	};
	ForEachPlacement(ClickTwice);
}

TEST_P(PlacementSweep, TheBuildingOfAClientHasAllThatHisScrollingHasChosen)
{
	int32 NumCompared = 0;
	const auto CompareWithHost = [this, &NumCompared](UClass* Class)
	{
		const auto Build = [this, Class, Mode = Guns.Gun->GetCurrentBuildGunMode()](const FRemoteBuilder& Player)
		{
			const TGuardValue<FRemoteBuilder> Hands(Guns, Player);
			FSavedValues Values;
			if (Place(GetRecipeOf(Class), Stage->Aims, Mode, 1))
			{
				EXPECT_TRUE(Player.Gun == Player.OnServer || Receive(MakeMessage()));
				SetSeed(1); // A building may draw some of its values.
				TArray<AActor*> Children;
				const AActor* const Built = Player.OnServer->GetHologram()->Construct(Children, FNetConstructionID());
				Values = GetValuesWithinGroup(CastChecked<AKRBuildable>(Built), FindStandingBuildings(*Server));
			}
			DismantleAll(*Player.OnServer);
			return Values;
		};
		// The hologram of a host is never sent, so it loses nothing.
		const FSavedValues Expected = Build({ Guns.OnServer, Guns.OnServer });
		BuildStage();
		EXPECT_EQ(DescribeDifferences(Expected, Build(Guns)), FString());
		NumCompared += !Expected.IsEmpty();
	};
	TSet<UClass*> Holograms;
	const auto HasNewHologram = [&Holograms](UClass* Class)
	{
		bool bIsKnown = false;
		Holograms.Add(GetNativeHologramClass(Class), &bIsKnown);
		return !bIsKnown;
	};
	ForEachPlacement(CompareWithHost, HasNewHologram);
	EXPECT_GT(NumCompared, 0);
}

TEST_P(PlacementSweep, DamagedConstructMessagesOfEveryHologramClassHarmNobodyAndMakeNoItems)
{
	constexpr int32 NumFlips = 40;
	constexpr int32 NumLengths = 4;
	FRandomStream Random(SeedOf(GetParam()));

	const auto Damage = [&](UClass* Class)
	{
		const FConstructHologramMessage Honest = MakeMessage();
		for (int32 Try = 0; Try < NumLengths; ++Try)
		{
			FConstructHologramMessage Cut = Honest;
			Cut.NumBits = Random.RandHelper(int32(Honest.NumBits));
			EXPECT_FALSE(Receive(Cut)) << "cut to " << Cut.NumBits << " bits";

			FConstructHologramMessage Longer = Honest;
			Longer.NumBits += 8;
			EXPECT_FALSE(Receive(Longer)) << "with more bits than its bytes hold";
			Longer.SerializedHologramData.Insert(uint8(Random.RandHelper(256)), Random.RandHelper(Honest.SerializedHologramData.Num() + 1));
			Receive(Longer);
		}

		// Every flip that the server accepts is kept, so the message that it builds in the end is as wrong as it can be.
		FConstructHologramMessage Forged = Honest;
		for (int32 Try = 0; Try < NumFlips; ++Try)
		{
			const int32 Bit = Random.RandHelper(int32(Honest.NumBits));
			FlipBit(Forged, Bit);
			if (!IsAccepted(Forged))
			{
				FlipBit(Forged, Bit);
			}
		}
		EXPECT_TRUE(IsAccepted(Honest)) << "The damaged messages have left something behind: " << TCHAR_TO_UTF8(*ReasonsOf(Guns.OnServer->GetHologram()));

		RequestAndExpectNoHarm(Forged);
	};
	ForEachPlacement(Damage);
}

// Random flips seldom move a building and leave everything else intact.
TEST_P(PlacementSweep, AMessageThatKeepsItsSnapsButNamesAPlaceFarAwayLinksNothing)
{
	const auto MoveAndRequest = [this](UClass* Class)
	{
		const FVector Location = Guns.GetHologram()->GetActorLocation();
		const auto MakeMoved = [&](const FVector& Offset)
		{
			Guns.GetHologram()->SetActorLocation(Location + Offset);
			return MakeMessage();
		};
		// The preview of a lift whose top is in a hole grows with the way down to its bottom.
		EXPECT_TRUE(Receive(MakeMoved(FVector(0.0, 0.0, -1e6))));
		EXPECT_LT(Guns.OnServer->GetHologram()->GetComponents().Num(), 1000);
		RequestAndExpectNoHarm(MakeMoved(FVector(1e12, 0.0, 0.0)));
	};
	ForEachPlacement(MoveAndRequest, &CanLinkWhenBuilt);
}

namespace
{
	/** What a player aims at the ports of a building, and at its body. */
	struct FProbe
	{
		UClass* PortClass;
		const TCHAR* Recipe;
	};
	const FProbe Probes[] = {
		{ UKRFactoryConnectionComponent::StaticClass(), TEXT("Conveyors/Recipe_BeltCanvas") },
		{ UKRPipeConnectionComponent::StaticClass(), TEXT("Pipes/Recipe_PipeClay") },
		{ UKRPipeConnectionComponent::StaticClass(), TEXT("Pipes/Recipe_Junction") },
		{ UKRPipeConnectionComponentHyper::StaticClass(), TEXT("Pipes/Recipe_Tube") },
		{ UKRCircuitConnectionComponent::StaticClass(), TEXT("Power/Recipe_TinWire") },
		{ UKRRailroadTrackConnectionComponent::StaticClass(), TEXT("Railroad/Recipe_Track") },
	};
	const TCHAR* const BodyProbes[] = { TEXT("Architecture/Recipe_Slab"), TEXT("Architecture/Recipe_Wall") };
}

TEST_P(PlacementSweep, ClientsSeeEveryBuildingWhereItIsAndBuildTheSameAgainstItAsTheServer)
{
	const double CullDistance = FMath::Sqrt(GetDefault<AKRBuildable>()->NetCullDistanceSquared);
	TSet<TPair<UClass*, const FPlacementStage*>> Seen;
	const auto ExpectSameOnAllMachines = [&](UClass* Class)
	{
		// What a building has derived from its neighbours differs from stage to stage.
		bool bIsSeen = false;
		Seen.Add({ Class, CanLinkWhenBuilt(Class) ? Stage : nullptr }, &bIsSeen);
		if (bIsSeen)
		{
			DismantleAllFromClient();
			return;
		}
		Guns.Gun->RequestBuild();
		Advance(0.1, 0.05f);
		BreakLine(2.0);

		FTestWorld& Latecomer = JoinAt(*Server, Stage->Origin + FVector(CullDistance + 3000.0, 0.0, 0.0));
		AKRCharacterPlayer* const LateBuilder = CastChecked<AKRCharacterPlayer>(GetServerController(Latecomer)->GetPawn());
		// He learns of the buildings one after the other, and so of some before their neighbours.
		for (double Distance = 2500.0; Distance > -2500.0; Distance -= 500.0)
		{
			FWalkerFixture::Place(LateBuilder, Stage->Origin + FVector(CullDistance + Distance, 0.0, 0.0));
			Advance(0.2, 0.1f);
		}
		FWalkerFixture::Place(LateBuilder, Builder->GetActorLocation());
		Restock(LateBuilder);
		FRemoteBuilder LateGuns{ .OnServer = ATestBuildGun::GiveTo(LateBuilder) };
		Guns.Gun->GetBuildState()->SetActiveRecipe(nullptr); // A hologram shows the boxes and ports of the buildings around it.
		Advance(2.0, 0.1f);
		LateGuns.Gun = CastChecked<ATestBuildGun>(FindOnClient(Latecomer, LateGuns.OnServer));

		const struct
		{
			const char* Name;
			FTestWorld& World;
			const FRemoteBuilder& Guns;
		} Clients[] = { { "the builder", *Client, Guns }, { "a latecomer", Latecomer, LateGuns } };

		TArray<AKRBuildable*> Buildings = FindStandingBuildings(*Server);
		for (const AKRBuildable* const Building : Buildings)
		{
			SCOPED_TRACE(TCHAR_TO_UTF8(*Building->GetName()));
			for (const auto& Each : Clients)
			{
				const AActor* const Copy = Cast<AActor>(FindOnClient(Each.World, Building));
				EXPECT_EQ(DescribeDifferences(GetPicture(Building), GetPicture(Copy)), FString()) << "for " << Each.Name;
			}
		}
		const auto ExpectSameOffer = [&](const TCHAR* Recipe, const FVector& Target, const FVector& Eye)
		{
			const FPicture Offer = GetOffer({ Guns.OnServer, Guns.OnServer }, Recipe, Target, Eye);
			for (const auto& Each : Clients)
			{
				EXPECT_EQ(DescribeDifferences(Offer, GetOffer(Each.Guns, Recipe, Target, Eye)), FString()) << TCHAR_TO_UTF8(Recipe) << " for " << Each.Name;
			}
		};
		for (const AKRBuildable* const Building : Buildings)
		{
			if (Building->GetClass() != Class)
			{
				continue;
			}
			for (const FProbe& Probe : Probes)
			{
				for (const USceneComponent* const Port : TInlineComponentArray<USceneComponent*>(Building))
				{
					if (Port->IsA(Probe.PortClass))
					{
						const FVector Place = Port->GetComponentLocation();
						ExpectSameOffer(Probe.Recipe, Place, Place + Port->GetForwardVector() * 600 + FVector(0, 0, 100));
					}
				}
			}
			for (const TCHAR* const Recipe : BodyProbes)
			{
				const FVector Centre = Building->GetComponentsBoundingBox().GetCenter();
				ExpectSameOffer(Recipe, Centre, Centre + FVector(0, -500, 700));
			}
		}
		CloseWorld(Latecomer);
		DismantleAllFromClient();
	};
	ForEachPlacement(ExpectSameOnAllMachines);
}
