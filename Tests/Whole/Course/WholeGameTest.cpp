#include "Algo/Reverse.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildableResourceExtractor.h"
#include "Character/KRCharacterPlayer.h"
#include "News.h"
#include "PlayFixture.h"
#include "PlayerReports.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRSchematicManager.h"
#include "SetValue.h"

#include <gmock/gmock.h>
#include <optional>
#include <stdexcept>

namespace
{
	/** One line of what the client answers to "offers". */
	struct FOffer
	{
		explicit FOffer(const FString& Line)
		{
			FString Amounts;
			Line.Split(TEXT(": "), &Name, &Amounts);
			Amounts.Split(TEXT(". "), &Amounts, nullptr); // What the milestone unlocks follows its price.
			TArray<FString> Entries;
			Amounts.ParseIntoArray(Entries, TEXT(", "));
			for (const FString& Entry : Entries)
			{
				// Once all is paid, the price is "nothing".
				FString Num, Item;
				if (Entry.Split(TEXT(" "), &Num, &Item))
				{
					Price.Add(Item, FCString::Atoi(*Num));
				}
			}
		}

		FString Name;
		TMap<FString, int32> Price;
	};

	/** The places that a player passes from the crossing to a thing. */
	struct FWay
	{
		TArray<FString> Waypoints;
		const TCHAR* Thing = nullptr;
	};
}

/**
 * Ada and Bob land and build a factory. Then Ada plays on to the end of the game. She buys only what her client lists, and pays with what she has gathered and
 * what her machines have made. These are faster than those of other players, so that less time has to pass.
 */
class WholeGame : public FPlayFixture
{
public:
	WholeGame()
	{
		EnableStartItems();
		EnableOnboarding();
	}

	/** Lets both players play the first acts of a play that others can watch, until the granary fills with tin plates. Then Bob leaves. */
	void BuildFirstFactory()
	{
		Server = &Open(TEXT("?startloc=Meadow"));
		for (const TCHAR* const Belt : { TEXT("Conveyors/Build_BeltCanvas"), TEXT("Conveyors/Build_BeltRubber") })
		{
			SetValue(ChangeDefaults<AKRBuildableConveyorBelt>(LoadContentClass(Belt)), TEXT("mSpeed"), 1200.f);
		}
		SetValue(ChangeDefaults<AKRBuildableResourceExtractor>(LoadContentClass(TEXT("Extraction/Build_Auger"))), TEXT("mExtractCycleTime"), 0.05f);
		SetValue(ChangeDefaults<AKRBuildableManufacturer>(LoadContentClass(TEXT("Machines/Build_Smelter"))), TEXT("mManufacturingSpeed"), 30.f);
		Join(TEXT("Ada"));
		Join(TEXT("Bob"));
		Do({ TEXT("play Plays/FromNothing/1-Landing.txt"), TEXT("play Plays/FromNothing/2-Hub.txt"), TEXT("play Plays/FromNothing/3-Factory.txt") });
		CloseWorld(Players.back().World);
		Players.pop_back();
		News.emplace(*Players.front().World.GetGameInstance(), [this](const FString& Text) { Heard.Add(Text); });
		Do({ TEXT("walk to -800 -11400"), TEXT("walk to -200 -11400"), Crossing });
	}

	/** Adds a mine to the factory, and the hoist that carries the shipments. */
	void BuildClayMineAndHoist()
	{
		Fetch({ { TEXT("Tin Plate"), 60 } });
		Do({ TEXT("walk to -3200 -7700"), TEXT("choose Auger"), TEXT("place -4000 -8500 0"), TEXT("choose Mast"), TEXT("place -2400 -8000 0"),
			TEXT("wait until standing 3 Mast"), TEXT("choose Tin Wire"), TEXT("place -2400 -8000 400"), TEXT("place -4000 -8500 250"),
			TEXT("place -2400 -8000 400"), TEXT("place -1600 -10600 400"), TEXT("press B"), Crossing });
		Ways.Add(TEXT("Clay"), { { TEXT("walk to -3200 -7700") }, TEXT("Auger") });

		Fetch({ { TEXT("Tin Plate"), 40 }, { TEXT("Clay"), 60 } });
		Do({ TEXT("walk to -200 -5000"), TEXT("choose Sky Hoist"), TEXT("place 1300 -5000 0"), TEXT("press B"), Crossing });
	}

	/** Makes what protects from radiation, and builds a mine where the scanner has found pitchblende. */
	void BuildPitchblendeMine()
	{
		Fetch({ { TEXT("Tin Plate"), 100 }, { TEXT("Clay"), 100 } });
		Do({ TEXT("walk to -800 -7200"), TEXT("choose Tinker Bench"), TEXT("place -1600 -7200 0"), TEXT("choose Tin Wire"), TEXT("place -2400 -8000 400"),
			TEXT("place -1600 -7200 250"), TEXT("press B"), TEXT("walk to Tinker Bench"), TEXT("open"), TEXT("make Lead Apron"), TEXT("put Tin Plate"),
			TEXT("wait 10"), TEXT("take Lead Apron"), TEXT("equip Lead Apron"), TEXT("make Clay Filter"), TEXT("put Clay"), TEXT("put Tin Plate"),
			TEXT("wait 60"), TEXT("take Clay Filter"), TEXT("close"), Crossing });

		Fetch({ { TEXT("Tin Plate"), 100 }, { TEXT("Clay"), 10 } });
		const FString Map = Ask(TEXT("scan for Pitchblende"));
		FString Place, X, Y;
		Map.Split(TEXT("Pitchblende Node at "), nullptr, &Place);
		Place.Split(TEXT(" "), &X, &Y);
		const int32 NodeX = FCString::Atoi(*X), NodeY = FCString::Atoi(*Y);
		const FString Standpoint = FString::Printf(TEXT("walk to %d %d"), NodeX + 1500, NodeY);
		const FString Node = FString::Printf(TEXT("place %d %d "), NodeX, NodeY), Wheel = FString::Printf(TEXT("place %d %d "), NodeX + 1500, NodeY - 1000);
		const TCHAR* const AroundTheFactory = TEXT("walk to -200 -13500");
		Do({ AroundTheFactory, Standpoint, TEXT("choose Auger"), Node + TEXT("0"), TEXT("choose Wind Wheel"), Wheel + TEXT("0"), TEXT("choose Tin Wire"),
			Node + TEXT("250"), Wheel + TEXT("250"), TEXT("press B"), AroundTheFactory, Crossing });
		Ways.Add(TEXT("Pitchblende"), { { AroundTheFactory, Standpoint }, TEXT("Auger") });
	}

	/** Buys one milestone after the other, until the terminal offers none. */
	int32 BuyAllMilestones()
	{
		for (int32 NumBought = 0;; ++NumBought)
		{
			Visit(TEXT("HUB"));
			TArray<FOffer> Offers = ReadOffers();
			Leave(TEXT("HUB"));
			if (Offers.IsEmpty())
			{
				return NumBought;
			}
			const auto HasSources = [this](const FOffer& Offer)
			{
				TArray<FString> Items;
				Offer.Price.GetKeys(Items);
				return !Items.ContainsByPredicate([this](const FString& Item) { return !Ways.Contains(Item); });
			};
			if (!Offers.ContainsByPredicate(HasSources))
			{
				BuildPitchblendeMine();
			}
			const FOffer* const Chosen = Offers.FindByPredicate(HasSources);
			Fetch(Chosen->Price);
			Visit(TEXT("HUB"));
			EXPECT_TRUE(Play({ TEXT("wait until ship is back") }, LongestFrame));
			Do({ TEXT("pay ") + Chosen->Name });
			Leave(TEXT("HUB"));
		}
	}

	/** Pays for the next phase, unless the game is over. */
	bool SendShipment()
	{
		Visit(TEXT("Sky Hoist"));
		const TArray<FOffer> Offers = ReadOffers();
		Leave(TEXT("Sky Hoist"));
		if (Offers.IsEmpty())
		{
			return false;
		}
		Fetch(Offers[0].Price);
		Visit(TEXT("Sky Hoist"));
		for (const auto& [Item, Num] : Offers[0].Price)
		{
			// The hoist takes a few stacks at a time, and leaves what it does not need in the way of other items.
			for (int32 NumTries = 0; IsWanted(Item); ++NumTries)
			{
				if (NumTries == MaxTries)
				{
					throw std::runtime_error("The hoist does not take it.");
				}
				Do({ TEXT("put ") + Item, TEXT("wait 1") });
				TryToPlay({ TEXT("take ") + Item, TEXT("wait 1") }, LongFrame);
			}
		}
		Do({ TEXT("send shipment") });
		Leave(TEXT("Sky Hoist"));
		return true;
	}

	/** What has appeared on Ada's screen by itself since Bob has left. */
	TArray<FString> Heard;

private:
	/** Between the HUB and the factory. All ways begin and end here. */
	static constexpr const TCHAR* Crossing = TEXT("walk to -200 -8400");
	static constexpr float LongFrame = 0.1f;
	/** How often she looks whether the machines have made enough. */
	static constexpr int32 MaxTries = 20;
	/** For waiting, when nobody has to steer. */
	static constexpr float LongestFrame = 0.5f;

	virtual void OnFrame() override
	{
		if (News)
		{
			News->Tick();
		}
	}

	/** Carries out lines, and ends the test if one of them fails. */
	void Do(const TArray<FString>& Lines)
	{
		if (const testing::AssertionResult Result = Play(Lines, LongFrame); !Result)
		{
			throw std::runtime_error(Result.message());
		}
	}

	FString Ask(const TCHAR* Question)
	{
		Do({ Question });
		return Transcript.Last().RightChop(FString(TEXT("Ada: ")).Len());
	}

	TArray<FOffer> ReadOffers()
	{
		TArray<FString> Lines;
		Ask(TEXT("offers")).ParseIntoArray(Lines, TEXT("\n"));
		TArray<FOffer> Offers;
		for (const FString& Line : Lines)
		{
			Offers.Emplace(Line);
		}
		Offers.RemoveAll([](const FOffer& Offer) { return Offer.Price.IsEmpty(); });
		return Offers;
	}

	/** Returns whether the open hoist still asks for an item. */
	bool IsWanted(const FString& Item)
	{
		const TArray<FOffer> Offers = ReadOffers();
		return !Offers.IsEmpty() && Offers[0].Price.Contains(Item);
	}

	int32 Count(const FString& Item) const { return CountItems(*Players.front().Pilot.GetCharacter().GetInventory(), Item); }

	void Visit(const FString& Place)
	{
		Do(Ways[Place].Waypoints);
		Do({ FString(TEXT("walk to ")) + Ways[Place].Thing, TEXT("open") });
	}

	void Leave(const FString& Place)
	{
		TArray<FString> Lines = Ways[Place].Waypoints;
		Lines.Add(TEXT("close"));
		Algo::Reverse(Lines);
		Lines.Add(Crossing);
		Do(Lines);
	}

	/** Gets items from where they are made, unless she carries enough of them. */
	void Fetch(const TMap<FString, int32>& Amounts)
	{
		for (const auto& [Item, Num] : Amounts)
		{
			if (Count(Item) < Num)
			{
				Visit(Item);
				for (int32 NumTries = 0; Count(Item) < Num; ++NumTries)
				{
					Advance(5.0, LongestFrame);
					TryToPlay({ TEXT("take ") + Item }, LongFrame);
					if (NumTries == MaxTries)
					{
						throw std::runtime_error(TCHAR_TO_UTF8(*(TEXT("There is not enough ") + Item + TEXT(". ") + Ask(TEXT("look")))));
					}
				}
				Leave(Item);
			}
		}
	}

	TMap<FString, FWay> Ways = {
		{ TEXT("HUB"), { { TEXT("walk to -600 -1400") }, TEXT("HUB") } },
		{ TEXT("Sky Hoist"), { { TEXT("walk to -200 -5000") }, TEXT("Sky Hoist") } },
		{ TEXT("Tin Plate"), { { TEXT("walk to -200 -9800") }, TEXT("Granary") } },
	};
	std::optional<FNews> News;
};

TEST_F(WholeGame, WhoeverFollowsTheOffersFromTheLandingOnComesToTheEndWithoutAGift)
{
	BuildFirstFactory();
	BuildClayMineAndHoist();
	int32 NumShipments = 0;
	do
	{
		EXPECT_GT(BuyAllMilestones(), 0);
	} while (SendShipment() && ++NumShipments);

	EXPECT_EQ(NumShipments, 3);
	EXPECT_TRUE(AKRGamePhaseManager::Get(Server->Get())->IsLastGamePhaseReached());
	TArray<TSubclassOf<UKRSchematic>> Milestones;
	AKRSchematicManager::Get(Server->Get())->GetAllSchematicsOfType(ESchematicType::EST_Milestone, Milestones);
	Milestones.RemoveAll([this](TSubclassOf<UKRSchematic> Each) { return AKRSchematicManager::Get(Server->Get())->IsSchematicPurchased(Each); });
	EXPECT_TRUE(Milestones.IsEmpty());
	EXPECT_THAT(TCHAR_TO_UTF8(*FString::Join(Heard, TEXT("\n"))), testing::HasSubstr("The last load is aboard"));
}
