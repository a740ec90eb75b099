/*
 * Tests research from payment to reward, on a server world and in some tests on client worlds too.
 * A request goes to the research manager, which takes the cost, holds the research as ongoing
 * until its timer ends, and then as completed until a player claims it. A claim purchases the
 * schematic, or for ReadReel adds a hard drive whose offers can be rerolled or picked from. The
 * fixture's helpers shorten that path and reach the manager's arrays by name. The random tests mix
 * these steps over a bad line and check that payments and rewards add up.
 */
#include "Components/StaticMeshComponent.h"
#include "Engine/GameInstance.h"
#include "Engine/StaticMesh.h"
#include "FindActor.h"
#include "GameplayEventsSubsystem.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "KRGameInstance.h"
#include "KRGameRulesSubsystem.h"
#include "KRGameplayEventTags.h"
#include "Math/RandomStream.h"
#include "Net/NetSocket.h"
#include "Progression/KRDependencyTypes.h"
#include "Progression/KRHardDrive.h"
#include "Progression/KRHardDriveSettings.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRResearchRecipe.h"
#include "Progression/KRResearchSettings.h"
#include "Progression/KRResearchTree.h"
#include "ProgressionFixture.h"
#include "TimerManager.h"
#include "World/KREventSubsystem.h"
#include "ZUZedivodav.h"
#include "SeedOf.h"

using FSchematicList = TArray<FSchematicClass>;

class FResearchTest : public FProgressionFixture
{
public:
	// The conditions are set by a static call and belong to no single world, so they are reset
	// here in case a test ends before it does so itself.
	~FResearchTest() override { NetSockets::SetLocalConditions({}); }

	static AKRResearchManager& ResearchOf(UWorld* World) { return *AKRResearchManager::Get(World); }
	// Gives the manager's own array and not a copy. The save test relies on this to plant a null
	// offer. The text must match the property's name.
	static TArray<FHardDriveData>& HardDriveDataOf(UWorld* World)
	{
		return ValueOf<TArray<FHardDriveData>>(&ResearchOf(World), TEXT("mUnclaimedHardDriveData"));
	}
	static UKRInventoryComponent& InventoryOf(const APlayerController* Player) { return *CharacterOf(Player)->GetInventory(); }
	static AKRPlayerController* LocalPlayerOf(FTestWorld& Client) { return CastChecked<AKRPlayerController>(Client.GetPlayer()); }

	// Searches the server's controllers by the name that the client gave in its ?Name= option. The
	// result is null when nobody has that name, and Supply and InventoryOf use it unchecked, so
	// the player must have joined before.
	static AKRPlayerController* FindPlayer(UWorld* Server, const TCHAR* Name)
	{
		for (TActorIterator<AKRPlayerController> It(Server); It; ++It)
		{
			if (It->GetPlayerState<AKRPlayerState>()->GetPlayerName() == Name)
			{
				return *It;
			}
		}
		return nullptr;
	}

	/** Gives the player 100 plates, 50 clay and 10 reels. */
	AKRPlayerController* Supply(APlayerController* Player) const
	{
		InventoryOf(Player).AddStacks({ FInventoryStack(100, TinPlate), FInventoryStack(50, Clay), FInventoryStack(10, Reel) });
		return CastChecked<AKRPlayerController>(Player);
	}

	static TArray<UKRHardDrive*> HardDrivesOf(UWorld* World)
	{
		TArray<UKRHardDrive*> HardDrives;
		ResearchOf(World).GetUnclaimedHardDrives(HardDrives);
		return HardDrives;
	}

	static FSchematicList OffersOf(const UKRHardDrive* HardDrive)
	{
		FSchematicList Offers;
		HardDrive->GetSchematics(Offers);
		return Offers;
	}

	/** Returns the IDs, reroll counts and offers of a machine's hard drives as one text. */
	static FString DescribeHardDrives(UWorld* World)
	{
		FString Text;
		for (const FHardDriveData& HardDrive : HardDriveDataOf(World))
		{
			Text += FString::Printf(TEXT("[%d/%d]"), HardDrive.HardDriveID, HardDrive.PendingRewardsRerollsExecuted);
			for (const FSchematicClass Offer : HardDrive.PendingRewards)
			{
				Text += GetNameSafe(Offer.Get());
			}
		}
		return Text;
	}

	/** Pays for a research and completes it at once. */
	void Complete(AKRPlayerController* Player, FSchematicClass Research) const
	{
		ResearchOf(Player->GetWorld()).InitiateResearch(Player, Research, Relics);
		// Calling the timer's handler directly saves waiting, for example, the 100 seconds of
		// OldArchive. The result is then completed but not yet claimed.
		ResearchOf(Player->GetWorld()).OnResearchTimerComplete(Research);
	}

	void CompleteAndClaim(AKRPlayerController* Player, FSchematicClass Research) const
	{
		Complete(Player, Research);
		ResearchOf(Player->GetWorld()).ClaimResearchResults(Player, Research);
	}

	// Counts over the whole list that the subsystem holds, so an expected number includes the
	// events from earlier in the same test.
	static int32 CountEvents(FTestWorld& World, const FGameplayTag& Tag)
	{
		const TArray<FGameplayEvent>& Events = World.GetGameInstance()->GetSubsystem<UGameplayEventsSubsystem>()->GetEvents();
		return Events.FilterByPredicate([&](const FGameplayEvent& Event) { return Event.Tag == Tag; }).Num();
	}

	UClass* const Reel = Keep(TEXT("Research/Desc_MemoryReel"));
	const TSubclassOf<UKRResearchTree> Relics = Keep(TEXT("Research/Tree_Relics"));
	const TSubclassOf<UKRResearchTree> Midwinter = Keep(TEXT("Research/Tree_Midwinter"));
	const FSchematicClass ClaySamples = Keep(TEXT("Research/Research_ClaySamples")); // 10 clay, no time.
	const FSchematicClass Satchel = Keep(TEXT("Research/Research_Satchel")); // 20 plates and 5 clay, 30 seconds.
	const FSchematicClass OldArchive = Keep(TEXT("Research/Research_OldArchive")); // 40 plates, 100 seconds.
	const FSchematicClass ReadReel = Keep(TEXT("Research/Research_MemoryReel")); // 1 reel, 60 seconds.
};

TEST_F(FResearchTest, ATreeGoesFromLockedToFinishedAndItsDependencyFollows)
{
	FTestWorld& World = OpenGame();
	AKRPlayerController* const Player = Supply(World.Join());
	// The strong pointer keeps the object from garbage collection while the test advances the
	// world.
	const TStrongObjectPtr<UKRResearchTreeProgressionDependency> Dependency(NewObject<UKRResearchTreeProgressionDependency>());
	Dependency->mResearchTrees.Add(Relics, EResearchTreeStatus::ERTS_StartedResearch);
	// An entry without a tree must count neither way. If it matched, the dependency would be met
	// too early when any one tree is enough. If it failed, the dependency could never be met when
	// all trees are required.
	Dependency->mResearchTrees.Add(nullptr, EResearchTreeStatus::ERTS_Locked);
	const auto ExpectStatus = [&](EResearchTreeStatus Status)
	{
		EXPECT_EQ(UKRResearchTree::GetResearchTreeStatus(Relics, World.Get()), Status);
		for (const bool bRequireAll : { false, true })
		{
			Dependency->mRequireAllTreesToBeMatched = bRequireAll;
			EXPECT_EQ(Dependency->AreDependenciesMet(World.Get()), Status == EResearchTreeStatus::ERTS_StartedResearch);
		}
	};
	ExpectStatus(EResearchTreeStatus::ERTS_Locked);
	// Getting a keepsake is what unlocks the tree, and the short advance gives the manager time to
	// notice it.
	InventoryOf(Player).AddStack(FInventoryStack(1, Keep(TEXT("Items/Desc_Keepsake"))));
	Advance(0.2);
	ExpectStatus(EResearchTreeStatus::ERTS_Unlocked);
	ResearchOf(World).InitiateResearch(Player, Satchel, Relics);
	ExpectStatus(EResearchTreeStatus::ERTS_StartedResearch);

	// Satchel takes 30 seconds, so here the real timer runs out, unlike for OldArchive below.
	Advance(30.5, 0.25f);
	ResearchOf(World).ClaimResearchResults(Player, Satchel);
	CompleteAndClaim(Player, OldArchive);
	// Two of the three researches are claimed, but ClaySamples is still open, so the tree is not
	// finished.
	EXPECT_EQ(CountEvents(World, KRGameplayEventTags::FinishedResearchTree), 0);
	ResearchOf(World).InitiateResearch(Player, ClaySamples, Relics);
	EXPECT_TRUE(ResearchOf(World).IsResearchComplete(ClaySamples)) << "it takes no time";
	// Both events come with the completion of the last research, while the status below changes
	// only when that research is claimed.
	EXPECT_EQ(CountEvents(World, KRGameplayEventTags::FinishedResearchTree), 1);
	EXPECT_EQ(CountEvents(World, KRGameplayEventTags::FinishedAllResearchTrees), 1);
	ExpectStatus(EResearchTreeStatus::ERTS_StartedResearch);
	ResearchOf(World).ClaimResearchResults(Player, ClaySamples);
	ExpectStatus(EResearchTreeStatus::ERTS_FinishedAllResearch);
}

TEST_F(FResearchTest, TheGameRuleUnlocksOnlyTheTreesThatAreInSeason)
{
	FTestWorld& World = OpenGame();
	AKRGameRulesSubsystem::Get(World.Get())->UnlockAllResearchSchematics();
	EXPECT_TRUE(ResearchOf(World).IsResesearchTreeUnlocked(Relics));
	EXPECT_FALSE(ResearchOf(World).IsResesearchTreeUnlocked(Midwinter));

	// Writes the season straight into the event subsystem. The same tree that the rule has just
	// passed over may now be added, so the season alone kept it out.
	ValueOf<TArray<EEvents>>(AKREventSubsystem::Get(World.Get()), TEXT("mCurrentEvents")) = { EEvents::EV_Christmas };
	EXPECT_TRUE(ResearchOf(World).CanAddToAvailableResearchTrees(Midwinter));
}

TEST_F(FResearchTest, RefusedRequestsTakeNothing)
{
	FTestWorld& World = OpenGame();
	AKRPlayerController* const Player = Supply(World.Join());
	AKRResearchManager& Research = ResearchOf(World);
	// A refusal must leave both the items and the time left as they were. The time shows whether
	// the research was started or restarted after all. The world does not advance between the two
	// readings, so they can be compared exactly.
	const auto ExpectRefused = [&](FSchematicClass Schematic, const char* Reason)
	{
		const auto CountItems = [&] { return InventoryOf(Player).GetNumItems(TinPlate) + InventoryOf(Player).GetNumItems(Clay); };
		const int32 NumBefore = CountItems();
		const float TimeBefore = Research.GetOngoingResearchTimeLeft(Schematic);
		Research.InitiateResearch(Player, Schematic, Relics);
		EXPECT_EQ(CountItems(), NumBefore) << Reason;
		EXPECT_EQ(Research.GetOngoingResearchTimeLeft(Schematic), TimeBefore) << Reason;
	};
	ExpectRefused(Haulage, "a milestone");
	ExpectRefused(Keep(TEXT("Research/Research_WinterCoat")), "it is out of season");
	Research.InitiateResearch(Player, Satchel, Relics);
	ExpectRefused(OldArchive, "another research is ongoing");
	Research.OnResearchTimerComplete(Satchel);
	ExpectRefused(OldArchive, "another research waits to be claimed");

	// From here on another research is no longer a reason to refuse, so the remaining refusals
	// come from the state of the requested research itself or from its cost.
	ValueOf<bool>(&Research, TEXT("mCanConductMultipleResearch")) = true;
	ExpectRefused(Satchel, "it waits to be claimed");
	Research.InitiateResearch(Player, OldArchive, Relics);
	ASSERT_TRUE(Research.IsResearchBeingConducted(OldArchive));
	ExpectRefused(OldArchive, "it is ongoing");
	// OldArchive is still running, so this claim must give nothing.
	Research.ClaimResearchResults(Player, OldArchive);
	EXPECT_FALSE(SchematicsOf(World).IsSchematicPurchased(OldArchive));
	Research.ClaimResearchResults(Player, Satchel);
	ExpectRefused(Satchel, "it is purchased");
	// Satchel took 5 of the 50 clay, which leaves 45. Removing 36 leaves 9, one less than
	// ClaySamples costs.
	InventoryOf(Player).Remove(Clay, 36);
	ExpectRefused(ClaySamples, "one clay is missing");
}

TEST_F(FResearchTest, AResultThatNobodyHasClaimedInItsSeasonWaitsForTheNextOneAndHoldsUpNoOtherResearch)
{
	FTestWorld& World = OpenGame();
	AKRPlayerController* const Player = Supply(World.Join());
	AKRResearchManager& Research = ResearchOf(World);
	const FSchematicClass WinterCoat = Keep(TEXT("Research/Research_WinterCoat"));
	const auto SetSeason = [&](EEvents Event) { ValueOf<TArray<EEvents>>(AKREventSubsystem::Get(World.Get()), TEXT("mCurrentEvents")) = { Event }; };
	SetSeason(EEvents::EV_Christmas);
	Complete(Player, WinterCoat);
	EXPECT_FALSE(Research.CanResearchBeInitiated(Satchel)) << "Somebody can claim the coat.";

	SetSeason(EEvents::EV_None);
	// Out of season this claim must do nothing and also keep the result, or the claim in the next
	// season would find nothing to give.
	Research.ClaimResearchResults(Player, WinterCoat);
	// The coat is still completed but cannot be claimed now, so it no longer blocks Satchel as it
	// did above.
	CompleteAndClaim(Player, Satchel);
	EXPECT_TRUE(SchematicsOf(World).IsSchematicPurchased(Satchel));

	SetSeason(EEvents::EV_Christmas);
	Research.ClaimResearchResults(Player, WinterCoat);
	EXPECT_TRUE(SchematicsOf(World).IsSchematicPurchased(WinterCoat));
	EXPECT_FALSE(Research.ContainsAnyCompletedResearch());
}

TEST_F(FResearchTest, ASaveKeepsTheRemainingTimeAndDropsWhatIsGone)
{
	FTestWorld* World = &OpenGame();
	AKRPlayerController* const Player = Supply(World->Join());
	CompleteAndClaim(Player, ReadReel);
	ResearchOf(*World).InitiateResearch(Player, OldArchive, Relics);
	// 70 of the 100 seconds pass, so the save has to keep about 30.
	Advance(70.0, 0.25f);
	// The text is taken before the null offer is added. If it is the same after the restart, the
	// null is gone and the real offers are still there.
	const FString HardDrives = DescribeHardDrives(*World);
	HardDriveDataOf(*World)[0].PendingRewards.Add(nullptr);
	// A default entry has no research class, like one whose content no longer exists. The numbers
	// added here, two and one, are those that the log must report.
	ValueOf<TArray<FResearchData>>(&ResearchOf(*World), TEXT("mCompletedResearch")).AddDefaulted(2);
	ValueOf<TArray<FResearchTime>>(&ResearchOf(*World), TEXT("mOngoingResearch")).AddDefaulted();
	ValueOf<TArray<TSubclassOf<UKRResearchTree>>>(&ResearchOf(*World), TEXT("mUnlockedResearchTrees")) = { nullptr, Relics };

	// Created before the restart so that it has the lines that are logged while the save loads.
	const FLogLines Log;
	// The old world ends here, so World must point to the new one, and Player is not used any
	// more.
	World = &Restart(*World);
	EXPECT_TRUE(Log.Contains(TEXT("found 2 nullpointers in mCompletedResearch")));
	EXPECT_TRUE(Log.Contains(TEXT("found 1 nullpointers in mSavedOngoingResearch")));
	EXPECT_TRUE(Log.Contains(TEXT("found 1 nullpointers in mUnlockedResearchTrees")));
	EXPECT_EQ(DescribeHardDrives(*World), HardDrives);
	EXPECT_TRUE(ResearchOf(*World).IsResesearchTreeUnlocked(Relics));
	EXPECT_NEAR(ResearchOf(*World).GetOngoingResearchTimeLeft(OldArchive), 30.f, 0.5f);
	// With 30 seconds left, give or take half a second, the research must still run after 29 and
	// be complete after 31.
	Advance(29.0, 0.25f);
	EXPECT_FALSE(ResearchOf(*World).ContainsAnyCompletedResearch());
	Advance(2.0, 0.25f);
	EXPECT_TRUE(ResearchOf(*World).IsResearchComplete(OldArchive));
	EXPECT_EQ(ResearchOf(*World).GetInitiatingResearchTree(OldArchive), Relics);
}

TEST_F(FResearchTest, TheStudyDeskActivatesResearchAndShowsTheItemOnEveryMachine)
{
	FTestWorld& Server = OpenGame();
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	AKRPlayerController* const Player = Supply(FindPlayer(Server, TEXT("Ada")));
	// The desk is looked up later by this same location, in the server's world and in the
	// client's.
	const FVector Location = Player->GetPawn()->GetActorLocation().GridSnap(100.0) + FVector(1000, 0, 0);
	// A depot comes first to show that not just any building activates research.
	SpawnBuilding(Server, TEXT("Buildables/Build_Depot"), Location + FVector(2000, 0, 0));
	EXPECT_FALSE(ResearchOf(Server).IsActivated());
	SpawnBuilding(Server, TEXT("Machines/Build_StudyDesk"), Location);
	Advance(5.0);
	EXPECT_TRUE(ResearchOf(Client).IsActivated());

	// Null stands for nothing shown: the component then has no mesh and is hidden. Its scale is
	// checked in that case too, so hiding the item must not change it.
	const auto ExpectShown = [&](const UStaticMesh* Mesh)
	{
		Advance(1.0);
		for (FTestWorld* World : { &Server, &Client })
		{
			const UStaticMeshComponent* const Specimen = FindComponent<UStaticMeshComponent>(FindBuildableAt(*World, Location), TEXT("Specimen"));
			EXPECT_EQ(Specimen->GetStaticMesh(), Mesh);
			EXPECT_EQ(Specimen->IsVisible(), Mesh != nullptr);
			EXPECT_NEAR(Specimen->GetRelativeScale3D().X, 2.2, 0.1) << "the curve's value for a plate";
		}
	};
	// The client makes the request through its own manager and controller, so the desk can only
	// change on both machines if the call reaches the server and the result comes back.
	ResearchOf(Client).InitiateResearch(LocalPlayerOf(Client), Satchel, Relics);
	ExpectShown(UKRItemDescriptor::GetItemMesh(TinPlate));
	// ExpectShown has let one second pass, which leaves 29 of Satchel's 30.
	EXPECT_NEAR(ResearchOf(Client).GetOngoingResearchTimeLeft(Satchel), 29.f, 0.5f);
	ResearchOf(Server).OnResearchTimerComplete(Satchel);
	ExpectShown(nullptr);
}

TEST_F(FResearchTest, HardDrivesShareTheAlternatesUntilNoneIsLeft)
{
	FTestWorld& World = OpenGame();
	AKRPlayerController* const Player = Supply(World.Join());
	AKRResearchManager& Research = ResearchOf(World);

	// Five alternates make offers of two, two and one. The fourth reel has nothing to offer and comes back.
	for (int32 Num = 0; Num < 4; ++Num)
	{
		// ReadReel can be paid for again while an earlier result still waits, which the refusal
		// test shows is not so for Satchel.
		Complete(Player, ReadReel);
	}
	// Ten reels, less four paid, plus the one that came back.
	EXPECT_EQ(InventoryOf(Player).GetNumItems(Reel), 7);
	TArray<int32> NumOffers;
	for (int32 Num = 1; Num <= 4; ++Num)
	{
		Research.ClaimResearchResults(Player, ReadReel);
		ASSERT_EQ(HardDrivesOf(World).Num(), Num);
		// The IDs count up from 1 in the order of the claims, and a new drive goes to the end of
		// the list.
		EXPECT_EQ(HardDrivesOf(World).Last()->GetHardDriveID(), Num);
		NumOffers.Add(OffersOf(HardDrivesOf(World).Last()).Num());
	}
	// Sorted because it does not matter which of the claims yields the drive without offers.
	NumOffers.Sort();
	EXPECT_EQ(NumOffers, (TArray<int32>{ 0, 1, 2, 2 }));
	EXPECT_FALSE(Research.CanResearchBeInitiated(ReadReel));

	// A claim frees the offer that it rejects, and a reroll fills up with one of its own offers.
	const TArray<UKRHardDrive*> Full = HardDrivesOf(World).FilterByPredicate([](const UKRHardDrive* Drive) { return OffersOf(Drive).Num() == 2; });
	const FSchematicList First = OffersOf(Full[0]), Second = OffersOf(Full[1]);
	// This offer belongs to the other drive, so the claim must fail and leave the drive open for
	// the next one.
	Full[0]->ClaimSchematic(Player, Second[0]);
	EXPECT_FALSE(SchematicsOf(World).IsSchematicPurchased(Second[0]));
	Full[0]->ClaimSchematic(Player, First[0]);
	EXPECT_TRUE(SchematicsOf(World).IsSchematicPurchased(First[0]));
	// Say the drives offered A and B, C and D, and the single E. Claiming A has freed B, which is
	// then the only free alternate. The reroll of C and D takes B first and fills the second place
	// with C or D.
	Full[1]->Reroll(Player);
	const FSchematicList Rerolled = OffersOf(Full[1]);
	ASSERT_EQ(Rerolled.Num(), 2);
	EXPECT_EQ(Rerolled[0], First[1]);
	EXPECT_TRUE(Second.Contains(Rerolled[1]));
	Research.RerollHardDriveRewards(Player, Full[1]->GetHardDriveID());
	EXPECT_EQ(OffersOf(Full[1]), Rerolled) << "its one reroll is used up";

	const FLogLines Log;
	// The test still holds the object of a drive that is already claimed. Its rejected offer now
	// belongs to the other drive, so a second pick here would hand it out twice.
	Full[0]->ClaimSchematic(Player, First[1]);
	EXPECT_TRUE(Log.Contains(TEXT("HardDrive was already claimed")));
	EXPECT_FALSE(SchematicsOf(World).IsSchematicPurchased(First[1]));

	const FSchematicList Package = UKRHardDriveSettings::GetResearchRewardPackages(World);
	// A set counts a schematic once, so this asks for three different ones.
	EXPECT_EQ(TSet<FSchematicClass>(Package).Num(), 3);
	EXPECT_FALSE(Package.Contains(First[0]));
}

TEST_F(FResearchTest, TheFallbackItemIsDroppedWhenTheInventoryIsFull)
{
	FTestWorld& World = OpenGame();
	AKRPlayerController* const Player = CastChecked<AKRPlayerController>(World.Join());
	// With every alternate unlocked, a reel has nothing left to offer and falls back to giving an
	// item.
	SchematicsOf(World).UnlockAllSchematicsOfType(ESchematicType::EST_Alternate, false);
	// Far more plates than fit, so that no room is left for the reel.
	InventoryOf(Player).AddStack(FInventoryStack(100000, TinPlate), true);
	ASSERT_FALSE(FindActor<AKRItemPickup_Spawnable>(World));

	// The player has no reel to pay with, so the test starts the research directly instead of
	// initiating it. The item drops at the start, without waiting for completion or a claim.
	ResearchOf(World).StartResearch(Player, ReadReel, nullptr);
	const AKRItemPickup_Spawnable* const Drop = FindActor<AKRItemPickup_Spawnable>(World);
	ASSERT_TRUE(Drop);
	EXPECT_EQ(Drop->GetPickupItems().Item.ItemClass.Get(), Reel);
}

TEST_F(FResearchTest, ForgedCallsActForNobodyAndCannotChangeTheTelemetry)
{
	FTestWorld& Server = OpenGame();
	AKRPlayerController* const Ada = Supply(Server.Join(TEXT("?Name=Ada")));
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Eve"));
	AKRPlayerController* const Eve = Supply(FindPlayer(Server, TEXT("Eve")));
	// Leaves Ada one result to claim and one drive with two offers, so that a call made in her
	// name would have something to change.
	Complete(Ada, Satchel);
	CompleteAndClaim(Ada, ReadReel);
	const FString HardDrives = DescribeHardDrives(Server);
	const FSchematicList Offers = OffersOf(HardDrivesOf(Server)[0]);

	// An honest client cannot put Ada's controller on the line. The calls on the server's object stand for a forged reference to it.
	for (AKRPlayerController* const Sender : { Eve, LocalPlayerOf(Client) })
	{
		auto* const Calls = Sender->GetRemoteCallObjectOfClass<UKRResearchManagerRemoteCallObject>();
		// The client's world has no controller of Ada's, so null takes her place there. The class
		// default object is a controller that belongs to no player.
		for (AKRPlayerController* const Named : { Sender == Eve ? Ada : nullptr, GetMutableDefault<AKRPlayerController>() })
		{
			Calls->Server_InitiateResearch(Named, ReadReel, nullptr);
			Calls->Server_ClaimResearchResults(Named, Satchel);
			Calls->Server_RerollHardDriveRewards(Named, 1);
			Calls->Server_ClaimHardDrive(Named, 1, Offers, Offers[0]);
		}
		// These calls name the right player but the wrong content: a schematic that the drive does
		// not offer, and a drive ID that was never given out.
		Calls->Server_ClaimHardDrive(Sender, 1, { Haulage }, Haulage);
		Calls->Server_ClaimHardDrive(Sender, 2, Offers, Offers[0]);
		Calls->Server_RerollHardDriveRewards(Sender, 2);
	}
	Advance(0.5);
	// Ada has paid one reel for her own drive and Eve none. Another research started in Ada's name
	// would leave her 8.
	EXPECT_EQ(InventoryOf(Ada).GetNumItems(Reel), 9);
	EXPECT_EQ(InventoryOf(Eve).GetNumItems(Reel), 10);
	EXPECT_TRUE(ResearchOf(Server).IsResearchComplete(Satchel));
	EXPECT_EQ(DescribeHardDrives(Server), HardDrives);
	EXPECT_FALSE(SchematicsOf(Server).IsSchematicPurchased(Haulage));

	CastChecked<UKRGameInstance>(Server.GetGameInstance())->InitTelemetry(TEXT("Game"), TEXT("1"), FString(), FString());
	const UZUZedivodav* const Telemetry = UKRGameInstance::GetTelemetryInstanceFromWorld(Server);
	ASSERT_TRUE(Telemetry);
	AKRPlayerController* const Sender = LocalPlayerOf(Client);
	// The pick itself is valid, but the list of options sent with it is made up. The event must
	// name the offer that the server knows was rejected, and not Haulage.
	Sender->GetRemoteCallObjectOfClass<UKRResearchManagerRemoteCallObject>()->Server_ClaimHardDrive(Sender, 1, { Haulage }, Offers[0]);
	Advance(0.5);
	// The event names recipes while the offers are schematics, and their class names differ only
	// in the prefix.
	const auto RecipeOf = [](FSchematicClass Offer) { return Offer->GetName().Replace(TEXT("Alternate_"), TEXT("Recipe_")); };
	ASSERT_FALSE(Telemetry->GetEvents().IsEmpty());
	const FTelemetryEvent& Event = Telemetry->GetEvents().Last();
	EXPECT_EQ(Event.Name, TEXT("ar_chosen"));
	EXPECT_EQ(Event.Fields.FindRef(TEXT("recipe_ids")), RecipeOf(Offers[0]));
	EXPECT_EQ(Event.Fields.FindRef(TEXT("rejected_options")), RecipeOf(Offers[1]));
}

TEST_F(FResearchTest, AChangeInTheFrameOfAJoinIsNeitherLostNorDoubled)
{
	// The timer below rerolls the same drive again and again, so the limit must not stop it.
	ChangeDefaults<UKRResearchSettings>()->mNumRerollsPerHardDrive = MAX_int32;
	for (const bool bRerolls : { false, true })
	{
		FTestWorld& Server = OpenGame();
		AKRPlayerController* const Player = Supply(Server.Join(TEXT("?Name=Ada")));
		CompleteAndClaim(Player, ReadReel);

		// A timer runs between the frame's receiving and its replication, so one change falls between the login and the first update.
		const auto Change = [&]
		{
			if (bRerolls)
			{
				ResearchOf(Server).RerollHardDriveRewards(Player, 1);
				return;
			}
			// StartResearch takes no payment, so this can repeat on each tick without using up the
			// player's reels.
			ResearchOf(Server).StartResearch(nullptr, ReadReel, nullptr);
			ResearchOf(Server).OnResearchTimerComplete(ReadReel);
			ResearchOf(Server).ClaimResearchResults(Player, ReadReel);
		};
		FTimerHandle Timer;
		// The interval is a little shorter than a step, so at least one change falls into every
		// step: ten steps have eleven, the last at 9.9.
		Server->GetTimerManager().SetTimer(Timer, FTimerDelegate::CreateLambda(Change), DefaultStep * 0.9f, true);
		FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ben"));
		// The changes must stop before the comparison, so that the client can catch up with a
		// state that stays still.
		Server->GetTimerManager().ClearTimer(Timer);
		Advance(1.0);
		EXPECT_EQ(DescribeHardDrives(Client), DescribeHardDrives(Server));
		CloseWorld(Client);
		CloseWorld(Server);
	}
}

/** Clients research, claim, reroll and pick at random over a bad line. The parameter is the seed. */
class FRandomResearchTest : public FResearchTest, public testing::WithParamInterface<int32>
{
public:
	void ActAtRandom(FTestWorld& Client)
	{
		const FSchematicClass Choices[] = { ReadReel, ReadReel, ReadReel, ClaySamples, Satchel, OldArchive };
		// ReadReel fills three of the six places, so half of the draws go to hard drives.
		const FSchematicClass Choice = Choices[Random.RandHelper(6)];
		const TArray<UKRHardDrive*> HardDrives = HardDrivesOf(Client);
		// 0 to 9 initiate, 10 to 15 claim, 16 and 17 reroll, and 18 picks an offer. Without a hard
		// drive the draw ends at 15, so the branches that take a random drive never see an empty
		// list.
		const int32 Action = Random.RandHelper(HardDrives.IsEmpty() ? 16 : 19);
		if (Action < 10)
		{
			ResearchOf(Client).InitiateResearch(LocalPlayerOf(Client), Choice, Relics);
		}
		else if (Action < 16)
		{
			ResearchOf(Client).ClaimResearchResults(LocalPlayerOf(Client), Choice);
		}
		else if (UKRHardDrive* const HardDrive = HardDrives[Random.RandHelper(HardDrives.Num())]; Action < 18)
		{
			HardDrive->Reroll(LocalPlayerOf(Client));
		}
		else if (const FSchematicList Offers = OffersOf(HardDrive); !Offers.IsEmpty())
		{
			HardDrive->ClaimSchematic(LocalPlayerOf(Client), Offers[Random.RandHelper(Offers.Num())]);
		}
	}

	static FSchematicList PurchasedAlternatesOf(UWorld* World)
	{
		FSchematicList Purchased;
		SchematicsOf(World).GetPurchasedSchematicsOfTypes({ ESchematicType::EST_Alternate }, Purchased);
		return Purchased;
	}

	// An alternate can be purchased, offered by a drive, or reserved by a completed or ongoing
	// research. The four sources go into one list, and the set is smaller as soon as one of them
	// repeats another: an offer found in a drive and in an ongoing research counts two in the list
	// but one in the set.
	static void ExpectNoAlternateTwice(UWorld* Server)
	{
		FSchematicList Taken = PurchasedAlternatesOf(Server);
		for (const FHardDriveData& HardDrive : HardDriveDataOf(Server))
		{
			Taken.Append(HardDrive.PendingRewards);
		}
		for (const FResearchData& Research : ValueOf<TArray<FResearchData>>(&ResearchOf(Server), TEXT("mCompletedResearch")))
		{
			Taken.Append(Research.PendingRewards);
		}
		for (const FResearchTime& Research : ValueOf<TArray<FResearchTime>>(&ResearchOf(Server), TEXT("mOngoingResearch")))
		{
			Taken.Append(Research.ResearchData.PendingRewards);
		}
		EXPECT_EQ(TSet<FSchematicClass>(Taken).Num(), Taken.Num());
	}

	void Play(FTestWorld& Server, const TArray<FTestWorld*>& Clients)
	{
		NetSockets::SetLocalConditions({ .Delay = 0.1, .Jitter = 0.05, .Loss = 0.1, .Seed = SeedOf(GetParam()) });
		for (int32 Step = 0; Step < 25; ++Step)
		{
			// The clients act before time moves on, so their requests can compete for the same
			// research or drive.
			for (FTestWorld* const Client : Clients)
			{
				ActAtRandom(*Client);
			}
			Advance(0.2, 0.1f);
			// Only the server is checked during play, because the clients lag behind it.
			ExpectNoAlternateTwice(Server);
		}
		NetSockets::SetLocalConditions({});
		// With the good line back, what is still under way can arrive before the clients are
		// compared with the server.
		Advance(1.5, 0.1f);
		for (FTestWorld* const Client : Clients)
		{
			EXPECT_EQ(DescribeHardDrives(*Client), DescribeHardDrives(Server));
		}
	}

	/** Claims everything that is paid for, and picks from every hard drive that has an offer. */
	void Settle(AKRPlayerController* Player)
	{
		UWorld* const Server = Player->GetWorld();
		// Longer than the slowest research, which the test below shortens to 3 seconds, so nothing
		// is still ongoing when the claims begin.
		Advance(4.0, 0.1f);
		FSchematicList Completed;
		ResearchOf(Server).GetAllCompletedResearch(Completed);
		for (const FSchematicClass Research : Completed)
		{
			ResearchOf(Server).ClaimResearchResults(Player, Research);
		}
		// The drives are listed after the claims, because those claims can add new ones. The list
		// is a copy, so picking an offer does not disturb the loop.
		for (UKRHardDrive* const HardDrive : HardDrivesOf(Server))
		{
			if (const FSchematicList Offers = OffersOf(HardDrive); !Offers.IsEmpty())
			{
				HardDrive->ClaimSchematic(Player, Offers[0]);
			}
		}
	}

	// Seeded with the test's parameter, so the same seed gives the same draws.
	FRandomStream Random{ SeedOf(GetParam()) };
};

TEST_P(FRandomResearchTest, NoAlternateIsOfferedTwiceAndEveryPaymentEndsInAReward)
{
	SetSeed(GetParam());
	for (const auto& [Research, Seconds] : { std::pair(ReadReel, 1.5f), std::pair(Satchel, 2.f), std::pair(OldArchive, 3.f) })
	{
		// The content's 60, 30 and 100 seconds would outlast a round of play, which has 25 steps
		// of 0.2 seconds. The times are set before the game opens.
		ValueOf<float>(ChangeDefaults<UKRSchematic>(Research), TEXT("mTimeToComplete")) = Seconds;
	}
	FTestWorld* Server = &OpenGame();
	TArray<FTestWorld*> Clients = { &OpenClient(*Server, TEXT("?Name=Ada")), &OpenClient(*Server, TEXT("?Name=Ben")) };
	// Ada and Ben together start with 200 plates, 100 clay and 20 reels, which are the totals in
	// the sums at the end.
	Supply(FindPlayer(*Server, TEXT("Ada")));
	Supply(FindPlayer(*Server, TEXT("Ben")));
	Play(*Server, Clients);
	Clients.Add(&OpenClient(*Server, TEXT("?Name=Cy"))); // He has nothing to pay with.
	Play(*Server, Clients);

	for (FTestWorld* const Client : Clients)
	{
		CloseWorld(*Client);
	}
	Server = &Restart(*Server);
	// The restart ends the old worlds, so the clients join anew under the same names and NumHeld
	// can find their players.
	Clients = { &OpenClient(*Server, TEXT("?Name=Ada")), &OpenClient(*Server, TEXT("?Name=Ben")), &OpenClient(*Server, TEXT("?Name=Cy")) };
	Play(*Server, Clients);
	Settle(FindPlayer(*Server, TEXT("Ada")));

	const auto NumHeld = [&](UClass* Item)
	{
		int32 Num = 0;
		for (const TCHAR* Name : { TEXT("Ada"), TEXT("Ben"), TEXT("Cy") })
		{
			Num += InventoryOf(FindPlayer(*Server, Name)).GetNumItems(Item);
		}
		return Num;
	};
	// Gives 1 or 0, so that a cost counts only for a research that is owned. With Satchel and
	// OldArchive both owned, 20 + 40 = 60 plates must be gone. Settle has claimed what was paid
	// for, so no payment is still pending.
	const auto Owned = [&](FSchematicClass Research) { return int32(SchematicsOf(*Server).IsSchematicPurchased(Research)); };
	EXPECT_EQ(200 - NumHeld(TinPlate), 20 * Owned(Satchel) + 40 * Owned(OldArchive));
	EXPECT_EQ(100 - NumHeld(Clay), 5 * Owned(Satchel) + 10 * Owned(ClaySamples));

	// A hard drive without offers has given its reel back, and may still have gained offers by a reroll.
	const int32 NumAlternates = PurchasedAlternatesOf(*Server).Num();
	// Makes sure that the random play has got somewhere, since the sums would also hold if nothing
	// had happened.
	EXPECT_GE(NumAlternates, 2);
	// With 16 reels held, 4 are spent, and each of those must have led to an alternate.
	EXPECT_GE(NumAlternates, 20 - NumHeld(Reel));
	// A drive that was given an ID has either been picked from or is still there without offers.
	// Four alternates and one empty drive, for example, need a last ID of 5.
	EXPECT_EQ(NumAlternates + HardDriveDataOf(*Server).Num(), ValueOf<int32>(&ResearchOf(*Server), TEXT("mLastUsedHardDriveID")));
}

INSTANTIATE_TEST_SUITE_P(Seeds, FRandomResearchTest, testing::Values(1, 2, 3));

TEST_F(FResearchTest, SetNodesStoresCopiesOfTheNodesThatAreNotNull)
{
	ChangeDefaults<UKRResearchTree>(Midwinter);
	const TArray<UKRResearchTreeNode*> Nodes = UKRResearchTree::GetNodes(Relics);
	// The nodes go in out of order and with a null between them. The copies must keep the given
	// order and close the gap.
	UKRResearchTree::SetNodes(Midwinter, { Nodes[2], nullptr, Nodes[0] });
	const TArray<UKRResearchTreeNode*> Copies = UKRResearchTree::GetNodes(Midwinter);
	ASSERT_EQ(Copies.Num(), 2);
	// The copy is another object with the same schematic, so the two trees do not share a node.
	EXPECT_NE(Copies[0], Nodes[2]);
	EXPECT_EQ(Copies[0]->GetNodeSchematic(), OldArchive);
	EXPECT_EQ(Copies[1]->GetNodeSchematic(), ClaySamples);
}

TEST_F(FResearchTest, OnlyARepeatableResearchRecipeRewardsItselfAndOnlyOnce)
{
	const TSubclassOf<UKRResearchRecipe> Class = UKRResearchRecipe::StaticClass();
	UKRResearchRecipe* const Recipe = ChangeDefaults<UKRResearchRecipe>();
	const struct
	{
		bool bIsRepeatable, bUsesDropPackage;
		int32 NumListed, NumRewarded;
	} Cases[] = { { true, false, 0, 1 }, { true, false, 2, 1 }, { false, false, 2, 0 }, { true, true, 1, 0 } };
	for (const auto& Case : Cases)
	{
		// The address difference is the index of the case, which a failure then reports.
		SCOPED_TRACE(&Case - Cases);
		ValueOf<bool>(Recipe, TEXT("mIsRepeatable")) = Case.bIsRepeatable;
		ValueOf<bool>(Recipe, TEXT("mRewardUsesDropPackage")) = Case.bUsesDropPackage;
		// The recipe's list holds nothing but the recipe's own class, repeated NumListed times.
		ValueOf<TArray<TSoftClassPtr<UKRResearchRecipe>>>(Recipe, TEXT("mUnlockedResearch"))
			.Init(TSoftClassPtr<UKRResearchRecipe>(Class.Get()), Case.NumListed);
		const FResearchRecipeReward Reward = UKRResearchRecipe::GetResearcResults(Class);
		EXPECT_EQ(Reward.ResearchRecipes.Num(), Case.NumRewarded);
		EXPECT_EQ(UKRResearchRecipe::IsValidResearchRecipeReward(Reward), Case.NumRewarded > 0);
	}
}
