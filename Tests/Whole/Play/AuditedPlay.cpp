/*
 * Runs scripted acts with several clients over a poor connection and then checks that server and
 * clients agree. Each world is boiled down to an ordered collection of text facts, and the facts
 * that only one side has are reported by name. What shifts from moment to moment, such as
 * positions of bodies and items on belts, is compared directly with a tolerance instead. PlayAct
 * ties this together: it plays a file, waits for the world to settle, balances the ledger and
 * compares each client with the server.
 */
#include "AuditedPlay.h"

#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildablePortalBase.h"
#include "Buildables/KRBuildableWidgetSign.h"
#include "Character/KRCharacterPlayer.h"
#include "Drones/KRDroneStationInfo.h"
#include "EngineUtils.h"
#include "Factory/KRFactoryCustomization.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "FindActor.h"
#include "HAL/PlatformMisc.h"
#include "Hologram/KRHologram.h"
#include "Net/NetSocket.h"
#include "NetworkAudit.h"
#include "PlayerReports.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRSchematicManager.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "Signs/KRSignData.h"
#include "WheeledVehicles/KRDockingStationInfo.h"

#include <gmock/gmock.h>

namespace
{
	// Places are rounded to whole units, so that tiny differences between two worlds do not make
	// two facts: 99.6 and 100.3 both become 100. A missing swatch or pattern is written as None.
	std::string DescribeBuilding(const UClass* Class, const FVector& Place, const FFactoryCustomizationData& Paint)
	{
		return TCHAR_TO_UTF8(*FString::Printf(TEXT("%s at %d %d %d in %s with %s"), *Class->GetName(), FMath::RoundToInt32(Place.X),
			FMath::RoundToInt32(Place.Y), FMath::RoundToInt32(Place.Z), *GetNameSafe(Paint.SwatchDesc), *GetNameSafe(Paint.PatternDesc)));
	}

	std::string ToFact(const FString& Text) { return TCHAR_TO_UTF8(*Text); }

	/** Adds what players have set up at the ends of their ways: names, partners, time tables and notices. */
	void AddTransportFacts(FFacts& Facts, UWorld* World)
	{
		for (TActorIterator<AKRBuildablePortalBase> It(World); It; ++It)
		{
			// A portal without a partner keeps its fact, with nothing after "to", so a link that
			// only one side knows shows up as a difference.
			const FString Partner = It->GetLinkedPortal() ? It->GetLinkedPortal()->GetPortalName().ToString() : FString();
			Facts.insert(ToFact(FString::Printf(TEXT("portal %s to %s"), *It->GetPortalName().ToString(), *Partner)));
		}
		// The generated Execute_ call does not accept a null object, and a port without a paired
		// station has none to ask, so it gets an empty tag.
		const auto GetTag = [](const UObject* Thing) { return Thing ? IKRBuildingTagInterface::Execute_GetBuildingTag(Thing) : FString(); };
		for (TActorIterator<AKRDroneStationInfo> It(World); It; ++It)
		{
			Facts.insert(ToFact(FString::Printf(TEXT("port %s to %s"), *GetTag(*It), *GetTag(It->GetPairedStation()))));
		}
		for (TActorIterator<AKRDockingStationInfo> It(World); It; ++It)
		{
			Facts.insert(ToFact(TEXT("truck station ") + GetTag(*It)));
		}
		for (TActorIterator<AKRTrain> It(World); It; ++It)
		{
			TArray<FTimeTableStop> Stops;
			if (It->GetTimeTable())
			{
				It->GetTimeTable()->GetStops(Stops);
			}
			// Builds one fact for the whole time table, so the order of the stops counts as well.
			// A train that drives itself with one stop reads "train alone to Harbor for 15 s"; one
			// without a time table is just "train".
			FString Text = It->IsSelfDrivingEnabled() ? TEXT("train alone") : TEXT("train");
			for (const FTimeTableStop& Stop : Stops)
			{
				Text += FString::Printf(
					TEXT(" to %s for %g s"), Stop.Station ? *Stop.Station->GetStationName().ToString() : TEXT("nowhere"), Stop.DockingRuleSet.DockForDuration);
			}
			Facts.insert(ToFact(Text));
		}
		for (TActorIterator<AKRBuildableWidgetSign> It(World); It; ++It)
		{
			FPrefabSignData Content;
			It->GetSignPrefabData(Content);
			for (const TPair<FString, FString>& Text : Content.TextElementData)
			{
				Facts.insert(ToFact(TEXT("sign ") + Text.Key + TEXT(": ") + Text.Value));
			}
		}
	}

	// Gives what only the first collection has: a, b, c without b, d leaves a, c. Both must be
	// sorted for this, and the result arrives in order, so inserting at the end is right. Callers
	// ask in both directions to see both sides' extras.
	FFacts Without(const FFacts& Facts, const FFacts& Others)
	{
		FFacts Rest;
		std::ranges::set_difference(Facts, Others, std::inserter(Rest, Rest.end()));
		return Rest;
	}
}

FFacts CollectFacts(UWorld* World)
{
	FFacts Facts;
	for (TActorIterator<AKRBuildable> It(World); It; ++It)
	{
		// Temporary actors of lightweight buildings are left out, because those buildings are read
		// from the subsystem's own data further down.
		if (!It->GetIsLightweightTemporary())
		{
			const AKRBuildableManufacturer* const Machine = Cast<AKRBuildableManufacturer>(*It);
			// Being hidden and the chosen recipe are part of the fact, so a machine with another
			// recipe counts as a different building. One without a recipe reads "makes None".
			const FString State = FString(It->IsHidden() ? TEXT(", hidden") : TEXT(""))
				+ (Machine ? TEXT(", makes ") + GetNameSafe(Machine->GetCurrentRecipe()) : FString());
			Facts.insert(DescribeBuilding(It->GetClass(), It->GetActorLocation(), It->GetCustomizationData_Native()) + TCHAR_TO_UTF8(*State));
		}
	}
	for (const auto& OfClass : AKRLightweightBuildableSubsystem::Get(World)->GetAllRuntimeInstanceData())
	{
		for (const FRuntimeBuildableInstanceData& Lightweight : OfClass.Value)
		{
			if (Lightweight.HasRecipe())
			{
				Facts.insert(DescribeBuilding(OfClass.Key, Lightweight.Transform.GetLocation(), Lightweight.CustomizationData));
			}
		}
	}
	TArray<TSubclassOf<UKRSchematic>> Purchased;
	AKRSchematicManager::Get(World)->GetAllPurchasedSchematics(Purchased);
	for (const TSubclassOf<UKRSchematic>& Schematic : Purchased)
	{
		Facts.insert(TCHAR_TO_UTF8(*Schematic->GetName()));
	}
	AddTransportFacts(Facts, World);
	return Facts;
}

// Returns the first body with this name, or null when the world has none.
AKRCharacterPlayer* FindBody(UWorld* World, const FString& Name)
{
	for (TActorIterator<AKRCharacterPlayer> It(World); It; ++It)
	{
		if (GetThingName(*It) == Name)
		{
			return *It;
		}
	}
	return nullptr;
}

FAuditedPlay::FAuditedPlay()
{
	EnableStartItems();
	// An unset variable or one that is no number reads as 0 and becomes 1, as does a negative one,
	// while 7 stays 7. The same seed is used for every run unless the variable says otherwise.
	const int32 Seed = FMath::Max(FCString::Atoi(*FPlatformMisc::GetEnvironmentVariable(TEXT("PLAY_SEED"))), 1);
	NetSockets::SetLocalConditions({ .Delay = 0.15, .Loss = 0.03, .Seed = Seed });
}

// The conditions belong to the sockets and not to this object, so they would otherwise stay in
// force for the tests that follow.
FAuditedPlay::~FAuditedPlay() { NetSockets::SetLocalConditions({}); }

void FAuditedPlay::PlayAct(const TCHAR* File, int32 NumPlatesHammered)
{
	SCOPED_TRACE(TCHAR_TO_UTF8(File));
	ASSERT_TRUE(Play({ FString::Printf(TEXT("play Plays/%s.txt"), File), TEXT("wait 8") })); // The last build effect has ended by then.
	// One craft makes two plates, so 10 hammered plates are booked as 5 crafts. This has to come
	// before the balance is taken, or the plates would be unaccounted for.
	Ledger.BookCrafts(TEXT("Inventory/Recipe_HammeredPlate"), NumPlatesHammered / 2);
	EXPECT_TRUE(Ledger.Balances(*Server));
	EXPECT_TRUE(NetworksMatchConnections(*Server));
	for (const FPilotedPlayer& Player : Players)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(*Player.Name));
		ExpectSameWorld(Player.World);
		// The same player's belongings are described once from the client's character and once
		// from the server's body of that name.
		EXPECT_EQ(DescribeBelongings(Player.Pilot.GetCharacter()), DescribeBelongings(*FindBody(*Server, Player.Name)));
	}
}

void FAuditedPlay::ExpectSameWorld(UWorld* Client)
{
	EXPECT_THAT(Without(CollectFacts(*Server), CollectFacts(Client)), testing::IsEmpty()) << "only the server has these";
	EXPECT_THAT(Without(CollectFacts(Client), CollectFacts(*Server)), testing::IsEmpty()) << "only the client has these";
	for (const FPilotedPlayer& Player : Players)
	{
		const AKRCharacterPlayer* const Body = FindBody(Client, Player.Name);
		// A missing body ends the comparison for this client here, as the lines below read from
		// it.
		ASSERT_TRUE(Body);
		// Movement reaches a client late, so a gap of less than five units counts as the same
		// place.
		EXPECT_LT(FVector::Dist(Body->GetActorLocation(), FindBody(*Server, Player.Name)->GetActorLocation()), 5.0);
		EXPECT_EQ(Body->IsAliveAndWell(), FindBody(*Server, Player.Name)->IsAliveAndWell());
	}
	for (TActorIterator<AKRBuildableConveyorBase> It(Client); It; ++It)
	{
		// A client shows a belt as it was a moment ago.
		const AKRBuildableConveyorBase* const OnServer = FindBuildingAt<AKRBuildableConveyorBase>(*Server, It->GetActorLocation());
		// A belt that the server lacks is passed over, as the facts above already report it. Up to
		// two items of difference are allowed: 10 against 8 passes, 10 against 7 fails. The
		// message is built only on failure, when OnServer is not null.
		EXPECT_TRUE(!OnServer || FMath::Abs(OnServer->GetItems().Num() - It->GetItems().Num()) <= 2)
			<< OnServer->GetItems().Num() << " items, not " << It->GetItems().Num() << ", at " << TCHAR_TO_UTF8(*It->GetActorLocation().ToString());
	}
	EXPECT_FALSE(FindActor<AKRHologram>(Client)) << "both have put their guns away";
}

void FAuditedPlay::ExpectQuiet(const FLogLines& Log)
{
	for (const FLogLines::FLine& Line : Log.Get())
	{
		// More severe levels have lower numbers, so greater than Warning lets ordinary messages
		// through and fails on warnings and errors.
		EXPECT_GT(Line.Verbosity, ELogVerbosity::Warning) << TCHAR_TO_UTF8(*Line.Text);
	}
}

void FAuditedPlay::LeaveAll()
{
	for (FPilotedPlayer& Player : Players)
	{
		CloseWorld(Player.World);
	}
	Players.clear();
	// The server may notice only after a while that its clients are gone, above all when packets
	// get lost, so it is given up to 120 seconds to drop the last controller.
	AdvanceUntil([this] { return !(*Server)->GetFirstPlayerController(); }, 120.0);
}
