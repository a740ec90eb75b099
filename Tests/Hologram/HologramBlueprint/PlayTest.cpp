/*
 * Plays through the life of blueprints as players meet it: saving at a yard, choosing, placing,
 * sampling, dismantling, editing, deleting and loading, with newcomers, slow lines and lost files
 * in between. Tests usually fill a yard on the server, save it from a client with Save and hold it
 * with Choose, which returns once both sides have a hologram. They then compare what the server
 * holds with what clients see. Line conditions set by a test apply from that moment on, and the
 * fixture's destructor resets them. LocalPlay repeats the main steps for a player who sits at the
 * server itself.
 */
#include "Blueprints/KRBlueprintCategory.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "DraftingFixture.h"
#include "Equipment/KRBuildGunDismantle.h"
#include "HAL/FileManager.h"
#include "KRConstants.h"
#include "KRGameState.h"
#include "Lightweights.h"
#include "Player/KRChatManager.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRSchematicManager.h"
#include "ShoppingList/KRShoppingListObject.h"
#include "ValueOf.h"

namespace
{
	// The inherited constructor lets LocalPlay pick the net mode; the other tests run on a
	// dedicated server.
	class Play : public FDraftingFixture
	{
	public:
		using FDraftingFixture::FDraftingFixture;

		/** Takes up the gun with the mode that dismantles whole blueprints. */
		void AimAtBlueprint(const FTestBuilder& Builder, const FVector& Target)
		{
			// The key is pressed at the client, but the mode is set after the server's gun has
			// followed into the dismantle state, so that the two do not get out of step.
			Builder.Keys.Tap(EKeys::X);
			AdvanceUntil([&] { return Builder.ServerGun().IsInState(EBuildGunState::BGS_DISMANTLE); }, 5);
			Builder.Gun().SetCurrentBuildGunMode(LoadContentClass(TEXT("BuildGun/DismantleMode_Blueprint")));
			Builder.LookAt(Target);
		}

		/** Returns how many buildings stand outside the yard. */
		static int32 CountPlaced(UWorld* World)
		{
			// A placed building may exist as an actor or as a lightweight instance, so both kinds
			// are added up.
			int32 Num = 0;
			for (TActorIterator<AKRBuildable> It(World); It; ++It)
			{
				// A temporary actor of a lightweight is skipped, because its instance is counted
				// in the second loop.
				Num += !It->GetIsDismantled() && !It->GetIsLightweightTemporary() && It->GetBlueprintProxy();
			}
			for (const auto& Entry : LightweightsOf(World).GetAllRuntimeInstanceData())
			{
				for (const FRuntimeBuildableInstanceData& Lightweight : Entry.Value)
				{
					Num += Lightweight.IsValid() && Lightweight.BlueprintProxy.IsValid();
				}
			}
			return Num;
		}

		/** Returns how many buildings a hologram shows, if each has one clearance box. */
		static int32 CountPreviewed(const AKRHologram* Hologram)
		{
			TArray<const FKRClearanceData*> Boxes;
			Hologram->GetClearanceData(Boxes);
			return Boxes.Num();
		}

		/** Returns whether a designer lists exactly the buildings that stand in it. */
		static testing::AssertionResult ListsItsContents(UWorld* World, const AKRBuildableBlueprintDesigner* Yard)
		{
			// The contents are found by position, independently of the designer's own list. The
			// yard and its store are left out, as they are not contents.
			TSet<const AKRBuildable*> Standing;
			for (TActorIterator<AKRBuildable> It(World); It; ++It)
			{
				if (!It->GetIsDismantled() && *It != Yard && *It != Yard->GetStorage() && Yard->IsLocationInsideDesigner(It->GetActorLocation()))
				{
					Standing.Add(*It);
				}
			}
			int32 NumListed = 0;
			for (const AKRBuildable* const Building : Yard->GetBuildablesInBlueprintDesigner())
			{
				NumListed += Standing.Contains(Building);
			}
			// Both comparisons are needed: the first finds a building that stands but is not
			// listed, the second a listed one that no longer stands. With 13 standing and 14
			// listed, 13 match and the second one fails.
			return NumListed == Standing.Num() && NumListed == Yard->GetBuildablesInBlueprintDesigner().Num() ? testing::AssertionSuccess()
																											  : testing::AssertionFailure()
					<< NumListed << " of " << Standing.Num() << " buildings are among " << Yard->GetBuildablesInBlueprintDesigner().Num();
		}
	};
}

TEST_F(Play, ABlueprintIsPlacedFromTheHotbarSampledAndDismantledAsOneAfterARestart)
{
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	const FTestBuilder& Ada = Hire();
	AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(LoadContentClass(TEXT("Blueprints/Recipe_DraftingYard")));
	PutInside(Yard, TEXT("Architecture/Build_Slab"), TEXT("Architecture/Recipe_Slab"));
	PutInside(Yard, TEXT("Machines/Build_Granary"), TEXT("Machines/Recipe_Granary"));
	ASSERT_TRUE(Save(Ada, Yard, TEXT("Hut")));

	auto* const Controller = CastChecked<AKRPlayerController>(Ada.World.GetPlayer());
	// Indices start at zero, so index 4 belongs to the key Five that is pressed below.
	Controller->SetBlueprintShortcutOnIndex(TEXT("Hut"), 4);
	UKRShoppingListComponent* const List = Ada.Character->GetPlayerState<AKRPlayerState>()->GetShoppingListComponent();
	// Three are on the list. Placing one has to bring the entry down to two.
	NewObject<UKRShoppingListObject_Object>(List)->Init(AKRBlueprintSubsystem::Get(Ada.World.Get())->FindBlueprintDescriptor(TEXT("Hut")), 3);
	Advance(1);
	Ada.Keys.Tap(EKeys::Five);
	ASSERT_TRUE(AdvanceUntil([&] { return Cast<AKRBlueprintHologram>(Ada.Hologram()) && Cast<AKRBlueprintHologram>(Ada.ServerHologram()); }, 10));
	const FVector Spot = Site + FVector(-6000, 0, 0);
	Ada.LookAt(Spot);
	Ada.Click();
	Advance(2);
	EXPECT_EQ(CountPlaced(Server), 2);
	EXPECT_EQ(CountPlaced(Ada.World), 2);
	ASSERT_EQ(List->GetBlueprintEntries().Num(), 1);
	EXPECT_EQ(List->GetBlueprintEntries()[0].Amount, 2);

	// The restart brings a new world, so Bob joins that one, and Ada's client is not used any
	// more.
	FTestWorld& Loaded = Restart(Server);
	const FTestBuilder& Bob = Hire(Loaded, FVector(-3500, 0, 0));
	EXPECT_EQ(CountPlaced(Loaded), 2);
	const int32 NumClay = Bob.Count(Clay);
	AimAtBlueprint(Bob, Spot + FVector(0, 0, 100));
	Bob.Keys.Tap(EKeys::MiddleMouseButton);
	Advance(1);
	EXPECT_TRUE(Cast<AKRBlueprintHologram>(Bob.Hologram()) && Cast<AKRBlueprintHologram>(Bob.ServerHologram())) << "He samples the blueprint.";

	// Sampling has put the blueprint in his hands, so he must return to the dismantle mode before
	// he can take it down.
	AimAtBlueprint(Bob, Spot + FVector(0, 0, 100));
	Bob.Keys.Press(EKeys::LeftMouseButton);
	// Dismantling needs the button held for a while; a short click would not do.
	Advance(1.5);
	Bob.Keys.Release(EKeys::LeftMouseButton);
	EXPECT_EQ(CountPlaced(Loaded), 0);
	EXPECT_GT(Bob.Count(Clay), NumClay);
	// The placements themselves may outlive their buildings for a moment, so their end is awaited
	// in both worlds.
	EXPECT_TRUE(AdvanceUntil([&] { return !TActorIterator<AKRBlueprintProxy>(Loaded) && !TActorIterator<AKRBlueprintProxy>(Bob.World); }, 10));
}

TEST_F(Play, ABlueprintIsPlacedAgainAndAgainWithoutANewPreview)
{
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	const FTestBuilder& Ada = Hire();
	const FTestBuilder& Bob = Hire(FVector(-3500, 1000, 0));
	PutInside(Yard, TEXT("Machines/Build_Corncrib"), TEXT("Machines/Recipe_Corncrib"));
	ASSERT_TRUE(Save(Ada, Yard, TEXT("Crib")));
	Choose(Ada, TEXT("Crib"));
	// Weak pointers tell apart the two ways to fail: a preview that was destroyed becomes invalid,
	// and one that was replaced differs from the current hologram.
	const TWeakObjectPtr<AKRHologram> Preview = Ada.Hologram();
	const TWeakObjectPtr<AKRHologram> ServerPreview = Ada.ServerHologram();
	for (int32 Index = 0; Index < 3; ++Index)
	{
		// The three places lie at -2000, 0 and 2000 across, so the copies do not get in each
		// other's way.
		Ada.LookAt(Site + FVector(-6000, 2000 * (Index - 1), 0));
		// Each round turns the blueprint a little further. A preview that is kept has to pass on
		// its new turn and not that of the round before.
		Ada.Gun().GetBuildState()->Scroll(1);
		Advance(0.2);
		// The transform is noted before the click, because it is the aim at this moment that the
		// placement has to match.
		const FTransform Aim = Ada.Hologram()->GetActorTransform();
		Ada.Click();
		Advance(1);
		bool bStandsAtAim = false;
		for (TActorIterator<AKRBlueprintProxy> It(Server); It; ++It)
		{
			bStandsAtAim |= It->GetActorTransform().Equals(Aim, 1.0);
		}
		EXPECT_TRUE(bStandsAtAim) << Index;
	}
	EXPECT_EQ(CountPlaced(Server), 3);
	EXPECT_EQ(CountPlaced(Bob.World), 3);
	EXPECT_TRUE(Preview.IsValid() && Preview == Ada.Hologram());
	EXPECT_TRUE(ServerPreview.IsValid() && ServerPreview == Ada.ServerHologram());
}

TEST_F(Play, ADoubleClickBuildsABlueprintOnce)
{
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	const FTestBuilder& Ada = Hire();
	PutInside(Yard, TEXT("Power/Build_Mast"), TEXT("Power/Recipe_Mast"));
	ASSERT_TRUE(Save(Ada, Yard, TEXT("Mast")));
	Choose(Ada, TEXT("Mast"));
	Ada.LookAt(Site + FVector(-6000, 0, 0));
	// The delay is set after everything is loaded. The second click now leaves the client before
	// it can know the outcome of the first.
	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	Ada.Click();
	Ada.Click();
	Advance(3);
	EXPECT_EQ(CountPlaced(Server), 1);

	// One building is all that the placement contains, so this empties it.
	IKRDismantleInterface::Execute_Dismantle(TActorIterator<AKRBlueprintProxy>(Server)->GetBuildables()[0]);
	Advance(0.3); // It still dissolves.
	Ada.Click();
	Advance(1);
	// The building that dissolves must not block its successor. CountPlaced skips dismantled
	// buildings, so the one it finds is new.
	EXPECT_EQ(CountPlaced(Server), 1);
}

TEST_F(Play, ABlueprintThatIsDeletedAndSavedAnewCostsWhatItNowContains)
{
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	const FTestBuilder& Ada = Hire();
	PutInside(Yard, TEXT("Machines/Build_Corncrib"), TEXT("Machines/Recipe_Corncrib"));
	UKRBlueprintDescriptor* const Old = Save(Ada, Yard, TEXT("Crib"));
	Choose(Ada, TEXT("Crib"));
	// The blueprint vanishes while she holds it. Her click must then build nothing, and the
	// preview must be empty.
	ASSERT_TRUE(AKRBlueprintSubsystem::Get(Server.Get())->DeleteBlueprintDescriptor(Old));
	Ada.LookAt(Site + FVector(-6000, 0, 0));
	Ada.Click();
	Advance(1);
	EXPECT_EQ(CountPlaced(Server), 0);
	EXPECT_EQ(CountPreviewed(Ada.Hologram()), 0);
	PutInside(Yard, TEXT("Machines/Build_Granary"), TEXT("Machines/Recipe_Granary"));
	// The yard now holds a corncrib and a granary, and they are saved under the old name. She does
	// not choose the blueprint again: the hologram in her hand has to find its new content by
	// itself.
	UKRBlueprintDescriptor* const New = Save(Ada, Yard, TEXT("Crib"));
	ASSERT_TRUE(New && New != Old);

	TArray<FItemAmount> Cost;
	New->GetBlueprintCost(Cost);
	const UKRInventoryComponent* const Inventory = Ada.ServerCharacter->GetInventory();
	for (int32 Index = 0; Index < 3; ++Index)
	{
		SCOPED_TRACE(Index);
		std::vector<int32> Expected, Actual;
		for (const FItemAmount& Item : Cost)
		{
			// The expected stock is worked out before the click, from the cost of the new
			// blueprint. A hologram that still charged the old cost would miss it.
			Expected.push_back(Inventory->GetNumItems(Item.ItemClass) - Item.Amount);
		}
		Ada.LookAt(Site + FVector(-6000, 2000 * (Index - 1), 0));
		Ada.Click();
		Advance(1);
		for (const FItemAmount& Item : Cost)
		{
			Actual.push_back(Inventory->GetNumItems(Item.ItemClass));
		}
		// Two buildings per placement give 2, 4 and 6.
		EXPECT_EQ(CountPlaced(Server), 2 * (Index + 1));
		EXPECT_EQ(Actual, Expected);
	}
}

TEST_F(Play, APreviewFollowsABlueprintThatIsEditedDuringItsDownload)
{
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	const FTestBuilder& Ada = Hire();
	PutInside(Yard, TEXT("Machines/Build_Corncrib"), TEXT("Machines/Recipe_Corncrib"));
	const UKRBlueprintDescriptor* const Blueprint = Save(Ada, Yard, TEXT("Crib"));
	ASSERT_TRUE(Blueprint);
	Choose(Ada, TEXT("Crib"));

	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	AKRBlueprintSubsystem& Copies = *AKRBlueprintSubsystem::Get(Ada.World.Get());
	PutInside(Yard, TEXT("Machines/Build_Granary"), TEXT("Machines/Recipe_Granary"));
	// This save runs on the server with the existing record, so the content changes under the same
	// name while the client holds the blueprint.
	Yard->SaveBlueprint(Blueprint->GetDescriptorAsRecord(), CastChecked<AKRPlayerController>(Ada.ServerCharacter->GetController()));
	// The client now knows that its file is out of date but has not received the new one. The next
	// step has to fall into this gap.
	ASSERT_TRUE(AdvanceUntil([&] { return !ValueOf<TArray<FBlueprintNameAndHash>>(&Copies, TEXT("mMissingClientBlueprints")).IsEmpty(); }, 10));
	Advance(0.1);
	// The body of the multicast is called directly on the client's copy, as if news of a changed
	// record arrived in the middle of the download.
	Copies.Multicast_BroadcastBlueprintRecordChanges_Implementation({ Blueprint->GetDescriptorAsRecord() });
	Advance(2);
	// The preview has to show both the corncrib and the granary; a count of 1 would be the state
	// before the edit.
	EXPECT_EQ(CountPreviewed(Ada.ServerHologram()), 2);
	EXPECT_EQ(CountPreviewed(Ada.Hologram()), 2);
}

TEST_F(Play, ABlueprintThatAClientSavesAgainKeepsItsCategoryAndItsColour)
{
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	const FTestBuilder& Ada = Hire();
	PutInside(Yard, TEXT("Machines/Build_Granary"), TEXT("Machines/Recipe_Granary"));
	// The drafts are there to be downloaded. They keep Ben busy later, so that he saves before he
	// has the hut himself.
	for (int32 Index = 0; Index < 10; ++Index)
	{
		Save(Ada, Yard, *FString::Printf(TEXT("Draft %d"), Index));
	}
	const UKRBlueprintDescriptor* const Blueprint = Save(Ada, Yard, TEXT("Hut"));
	ASSERT_TRUE(Blueprint);
	AKRBlueprintSubsystem& Blueprints = *AKRBlueprintSubsystem::Get(Server.Get());
	FBlueprintCategoryRecord Yards;
	Yards.CategoryName = TEXT("Yards");
	Yards.SubCategoryRecords.AddDefaulted_GetRef().SubCategoryName = TEXT("Rows");
	Yards.SubCategoryRecords[0].BlueprintNames.Add(TEXT("Hut"));
	// The hut is sorted into the category Yards, subcategory Rows. That is what the later saves
	// must not lose.
	Blueprints.SetCategoryRecordsFromClient({ Yards });

	const auto PaintAndSaveAgain = [&](const FTestBuilder& Builder, const FLinearColor& Color)
	{
		FBlueprintRecord Painted = Blueprint->GetDescriptorAsRecord();
		Painted.Color = Color;
		// The colour is changed through Ada's client in both calls, because Ben's has no
		// descriptor of the hut yet.
		AKRBlueprintSubsystem::Get(Ada.World.Get())->FindBlueprintDescriptor(TEXT("Hut"))->UpdateData(Painted);
		Advance(1);

		AKRBuildableBlueprintDesigner* const Copy = OnClient(Builder, Yard);
		FBlueprintRecord Record = Copy->GetCurrentBlueprintRecord();
		// The longer description marks this save: once the server's descriptor shows it, the
		// record has arrived and the category and colour can be judged.
		Record.BlueprintDescription += TEXT("Saved again. ");
		Copy->SaveBlueprint(Record, CastChecked<AKRPlayerController>(Builder.World.GetPlayer()));
		ASSERT_TRUE(AdvanceUntil([&] { return Blueprint->GetItemDescriptionFromInstance().ToString() == Record.BlueprintDescription; }, 10));
		const UKRBlueprintSubCategory* const SubCategory = Yard->GetCurrentBlueprintRecord().SubCategory;
		ASSERT_TRUE(SubCategory);
		EXPECT_EQ(SubCategory->GetCategoryNameFromInstanceAsString(), TEXT("Rows"));
		EXPECT_EQ(Blueprint->GetDescriptorAsRecord().Color, Color);
	};
	PaintAndSaveAgain(Ada, FLinearColor::Red);

	// The line is slowed down before Ben joins, so that his downloads take longer than his save.
	NetSockets::SetLocalConditions({ .Delay = 0.2 });
	const FTestBuilder& Ben = Hire(FVector(-3500, 1000, 0));
	PaintAndSaveAgain(Ben, FLinearColor::Green);
	// This confirms the condition of the second call: Ben has saved a blueprint of which his
	// client has no descriptor.
	EXPECT_FALSE(AKRBlueprintSubsystem::Get(Ben.World.Get())->FindBlueprintDescriptor(TEXT("Hut"))) << "He is still downloading the drafts.";
}

TEST_F(Play, SavingABlueprintReadsNoOtherOne)
{
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	const FTestBuilder& Ada = Hire();
	PutInside(Yard, TEXT("Machines/Build_Granary"), TEXT("Machines/Recipe_Granary"));
	const UKRBlueprintDescriptor* const Hut = Save(Ada, Yard, TEXT("Hut"));
	// The slab comes on top of the granary, so the house costs more than the hut.
	PutInside(Yard, TEXT("Architecture/Build_Slab"), TEXT("Architecture/Recipe_Slab"));
	ASSERT_TRUE(Hut && Save(Ada, Yard, TEXT("House")));
	const auto CountCost = [&]
	{
		TArray<FItemAmount> Cost;
		Hut->GetBlueprintCost(Cost);
		int32 Num = 0;
		for (const FItemAmount& Item : Cost)
		{
			Num += Item.Amount;
		}
		return Num;
	};
	const int32 CostOfHut = CountCost();

	// Whoever reads the file of the hut again now finds the more expensive house in it.
	AKRBlueprintSubsystem& Blueprints = *AKRBlueprintSubsystem::Get(Server.Get());
	const FString Folder = Blueprints.GetSessionBlueprintPath();
	const FString Extension = KRFileName::BlueprintExtension;
	// The target comes first in this call: the file of the hut is overwritten with that of the
	// house, while the descriptor in memory remains as it was.
	ASSERT_EQ(IFileManager::Get().Copy(*(Folder / TEXT("Hut") + Extension), *(Folder / TEXT("House") + Extension)), uint32(COPY_OK));
	ASSERT_TRUE(Save(Ada, Yard, TEXT("Barn")));
	Advance(1);
	// Saving the barn must leave the hut alone. If it read the folder again, the cost would have
	// risen here.
	EXPECT_EQ(CountCost(), CostOfHut);
	Blueprints.RefreshBlueprintsAndDescriptors();
	// A full refresh does find the exchanged file. Without this step, the check above would also
	// pass if the copy had no effect.
	EXPECT_GT(CountCost(), CostOfHut);
}

TEST_F(Play, OneClientCannotFillEverybodysDiskWithBlueprints)
{
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	const FTestBuilder& Eve = Hire();
	PutInside(Yard, TEXT("Machines/Build_Granary"), TEXT("Machines/Recipe_Granary"));
	Advance(1);
	// Every name is new, so each request asks for another file. A tick after every tenth lets the
	// requests reach the server in about 30 bursts rather than in one.
	for (int32 Index = 0; Index < 300; ++Index)
	{
		FBlueprintRecord Record;
		Record.BlueprintName = FString::Printf(TEXT("Hut %d"), Index);
		OnClient(Eve, Yard)->SaveBlueprint(Record, CastChecked<AKRPlayerController>(Eve.World.GetPlayer()));
		if (Index % 10 == 0)
		{
			Tick();
		}
	}
	Advance(1);
	const auto CountSaved = [&] { return AKRBlueprintSubsystem::Get(Server.Get())->GetAllBlueprintDescriptors().Num(); };
	// The limit has to lie between the two bounds: high enough for honest use, far below the 300
	// requested.
	EXPECT_GT(CountSaved(), 50) << "more than a player saves in an evening";
	EXPECT_LT(CountSaved(), 80);

	// Some more wait for their turn. After that, he can save again.
	Advance(40, 0.1f);
	// Waiting requests may add some more, fewer than 60 since the count above passed 50, but the
	// bulk of the 300 has to be dropped.
	EXPECT_LT(CountSaved(), 110);
	EXPECT_TRUE(Save(Eve, Yard, TEXT("Last hut")));
}

TEST_F(Play, ADesignerKeepsTrackOfWhatIsSplitMergedUpgradedPaintedAndPlacedInIt)
{
	AKRSchematicManager::Get(Server.Get())->GiveAccessToSchematic(LoadContentClass(TEXT("Progression/Milestone_Paintwork")), nullptr, false, true);
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	// She stands within the yard, 110 above its floor, so that the parts of the line are in reach.
	const FTestBuilder& Ada = Hire(FVector(-600, -1300, 210));
	PutInside(Yard, TEXT("Power/Build_Mast"), TEXT("Power/Recipe_Mast"));
	ASSERT_TRUE(Save(Ada, Yard, TEXT("Mast")));
	// The mast is needed just as a saved blueprint for the last step. The yard is cleared so that
	// the count starts with the draft alone.
	Yard->DismantleCurrentBuildables(CastChecked<AKRPlayerController>(Ada.ServerCharacter->GetController()));
	Advance(3);
	Draft(Yard, TEXT("WashLine"));

	const auto FindMiddleOf = [&](const UClass* Class)
	{
		for (const AKRBuildable* const Building : Yard->GetBuildablesInBlueprintDesigner())
		{
			const auto* const Spline = Building->IsA(Class) ? Cast<IKRSplineBuildableInterface>(Building) : nullptr;
			if (Spline)
			{
				// The spline's points are relative to the building, so half of the last one is the
				// middle of a straight piece. Without a match, the function returns the zero
				// vector.
				return Building->GetActorTransform().TransformPosition(Spline->GetSplinePointData().Last().Location / 2);
			}
		}
		return FVector::ZeroVector;
	};
	// After every step the server's count is compared, and the lists in both worlds are checked
	// against what really stands there. A building replaced by another one keeps the count the
	// same, but would still spoil the list.
	const auto Expect = [&](int32 Num, const TCHAR* After)
	{
		Advance(3);
		EXPECT_EQ(Yard->GetBuildablesInBlueprintDesigner().Num(), Num) << TCHAR_TO_UTF8(After) << TCHAR_TO_UTF8(*ReasonsOf(Ada.ServerHologram()));
		EXPECT_TRUE(ListsItsContents(Server, Yard));
		EXPECT_TRUE(ListsItsContents(Ada.World, OnClient(Ada, Yard)));
	};
	const auto Build = [&](const TCHAR* Recipe, const FVector& Target)
	{
		Ada.Choose(Recipe);
		Ada.LookAt(Target);
		Ada.Click();
	};
	// The point is worked out once and serves for splitting, merging and upgrading, since a belt
	// or the splitter lies there each time.
	const FVector OnBelt = FindMiddleOf(AKRBuildableConveyorBelt::StaticClass());
	Expect(13, TEXT("draft"));
	Build(TEXT("Conveyors/Recipe_Splitter"), OnBelt);
	// One belt becomes two and the splitter is added: 13 - 1 + 2 + 1 = 15.
	Expect(15, TEXT("split"));
	// She still aims at the splitter. Removing it has to join the two halves again: 15 - 1 - 2 + 1
	// = 13.
	Ada.Keys.Tap(EKeys::X);
	Advance(0.5);
	Ada.Keys.Press(EKeys::LeftMouseButton);
	Advance(1.5);
	Ada.Keys.Release(EKeys::LeftMouseButton);
	Expect(13, TEXT("merge"));
	Build(TEXT("Conveyors/Recipe_BeltSteel"), OnBelt);
	Expect(13, TEXT("upgrade"));
	// The count is the same with the old belt or the new one, so the class is checked as well.
	EXPECT_TRUE(Yard->GetBuildablesInBlueprintDesigner().ContainsByPredicate(
		[](const AKRBuildable* Each) { return Each->GetClass()->GetName() == TEXT("Build_BeltSteel_C"); }));

	// The cost is read from the client's copy of the yard, so a change made on the server must
	// have arrived there.
	const auto CountTin = [&]
	{
		int32 Num = 0;
		for (const FItemAmount& Item : OnClient(Ada, Yard)->GetItemCost())
		{
			Num += Item.ItemClass == LoadContentClass(TinPlate) ? Item.Amount : 0;
		}
		return Num;
	};
	const int32 NumTin = CountTin();
	Ada.Gun().GotoPaintState(LoadContentClass(TEXT("Customization/Recipe_Finish_Tinned")), true);
	Ada.LookAt(Site + FVector(-1200, -700, 300));
	Ada.Click();
	Expect(13, TEXT("paint"));
	// The finish itself costs one plate, which has to appear in the cost of the yard's contents.
	EXPECT_EQ(CountTin(), NumTin + 1);

	Choose(Ada, TEXT("Mast"));
	Ada.LookAt(Site + FVector(-600, -1000, 100));
	Ada.Click();
	// A blueprint placed inside the yard joins its contents, so the mast raises the count to 14.
	Expect(14, TEXT("place"));
}

TEST_F(Play, OthersSeeTheBlueprintThatAPlayerHoldsAlsoWhenTheyHaveJustJoined)
{
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	const FTestBuilder& Ada = Hire();
	const FTestBuilder& Bob = Hire(FVector(-3500, 500, 0));
	PutInside(Yard, TEXT("Machines/Build_Corncrib"), TEXT("Machines/Recipe_Corncrib"));
	ASSERT_TRUE(Save(Ada, Yard, TEXT("Crib")));
	Choose(Ada, TEXT("Crib"));
	Ada.LookAt(Site + FVector(-6000, 0, 0));
	const auto ExpectSeen = [&](const FTestBuilder& Other)
	{
		const auto FindSeen = [&] { return FindActor<AKRBlueprintHologram>(Other.World); };
		ASSERT_TRUE(AdvanceUntil([&] { return FindSeen(); }, 5));
		Advance(1);
		// Equal bounds show that the other client has loaded the contents of the blueprint, and
		// not just received an empty hologram.
		EXPECT_EQ(FindSeen()->GetBlueprintBounds(), Cast<AKRBlueprintHologram>(Ada.Hologram())->GetBlueprintBounds());
		EXPECT_TRUE(FindSeen()->GetActorLocation().Equals(Ada.ServerHologram()->GetActorLocation(), 1));
	};
	ExpectSeen(Bob);
	// The log is recorded from here on, so it covers the newcomer, for whom the hologram already
	// exists on joining.
	const FLogLines Log;
	ExpectSeen(Hire(FVector(-3500, -500, 0)));
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);

	// On a bad line, the subsystem may come after the hologram.
	Ada.Keys.Tap(EKeys::B);
	// The old hologram has to be gone from Bob's world first; otherwise the search below would
	// find that one instead of the new one.
	ASSERT_TRUE(AdvanceUntil([&] { return !FindActor<AKRBlueprintHologram>(Bob.World); }, 5));
	TObjectPtr<AKRBlueprintSubsystem>& Blueprints = Bob.World->GetGameState<AKRGameState>()->mBlueprintSubsystem;
	// The pointer in Bob's game state is taken out and put back once the hologram has arrived. The
	// hologram then has to catch up on what it could not look up at its start.
	AKRBlueprintSubsystem* const Late = std::exchange(Blueprints, nullptr);
	Choose(Ada, TEXT("Crib"));
	ASSERT_TRUE(AdvanceUntil([&] { return FindActor<AKRBlueprintHologram>(Bob.World); }, 5));
	Blueprints = Late;
	ExpectSeen(Bob);
}

TEST_F(Play, ANewcomerReadsTheNameOfABlueprintThatStandsAlready)
{
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	const FTestBuilder& Ada = Hire();
	PutInside(Yard, TEXT("Machines/Build_Corncrib"), TEXT("Machines/Recipe_Corncrib"));
	ASSERT_TRUE(Save(Ada, Yard, TEXT("Crib")));
	Choose(Ada, TEXT("Crib"));
	Ada.LookAt(Site + FVector(-6000, 0, 0));
	Ada.Click();
	Advance(2);
	// Bob joins after the placement, so he has not seen it happen and depends on what reaches him
	// on joining.
	const FTestBuilder& Bob = Hire(FVector(-3500, 500, 0));
	Advance(2);
	const AKRBlueprintProxy* const Crib = FindActor<AKRBlueprintProxy>(Bob.World);
	ASSERT_TRUE(Crib);
	EXPECT_EQ(IKRDismantleInterface::Execute_GetDismantleDisplayName(Crib, nullptr).ToString(), TEXT("Crib"));
}

TEST_F(Play, ABlueprintWhoseFileIsGoneIsNeitherBuiltNorPaid)
{
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	const FTestBuilder& Ada = Hire();
	PutInside(Yard, TEXT("Machines/Build_Corncrib"), TEXT("Machines/Recipe_Corncrib"));
	ASSERT_TRUE(Save(Ada, Yard, TEXT("Crib")));
	Choose(Ada, TEXT("Crib"));
	const FString File = AKRBlueprintSubsystem::Get(Server.Get())->GetSessionBlueprintPath() / TEXT("Crib.sbp");
	// The target comes first here too: the file is renamed out of the way, while the descriptor
	// and the hologram in her hand remain.
	ASSERT_TRUE(IFileManager::Get().Move(*(File + TEXT(".away")), *File));

	const int32 NumClay = Ada.Count(Clay);
	Ada.LookAt(Site + FVector(-6000, 0, 0));
	Ada.Click();
	Advance(2);
	EXPECT_EQ(Ada.Count(Clay), NumClay);
	EXPECT_FALSE(TActorIterator<AKRBlueprintProxy>(Server));

	ASSERT_TRUE(IFileManager::Get().Move(*File, *(File + TEXT(".away"))));
	// The same hologram must work again once the file is back, so the failed attempt may not have
	// spoiled it.
	Ada.Click();
	Advance(2);
	EXPECT_LT(Ada.Count(Clay), NumClay);
	EXPECT_EQ(CountPlaced(Server), 1);
}

TEST_F(Play, AClientWhoUsesTheTerminalPaysFromTheStore)
{
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	const FTestBuilder& Ada = Hire();
	PutInside(Yard, TEXT("Machines/Build_Corncrib"), TEXT("Machines/Recipe_Corncrib"));
	ASSERT_TRUE(Save(Ada, Yard, TEXT("Crib")));
	auto* const Player = CastChecked<AKRPlayerController>(Ada.World.GetPlayer());
	UKRBlueprintDescriptor* const Crib = AKRBlueprintSubsystem::Get(Ada.World.Get())->FindBlueprintDescriptor(TEXT("Crib"));
	OnClient(Ada, Yard)->DismantleCurrentBuildables(Player);
	Advance(3);
	ASSERT_EQ(Yard->GetBuildablesInBlueprintDesigner().Num(), 0);
	// With nothing left in her own inventory, the loading below can succeed only if its cost is
	// covered from elsewhere.
	Ada.ServerCharacter->GetInventory()->Empty();

	// She is registered at the terminal on the server, and the advance gives the client time to
	// learn of it before it asks for the blueprint.
	IKRUseableInterface::Execute_RegisterInteractingPlayer(Yard, Ada.ServerCharacter);
	Advance(1);
	EXPECT_EQ(OnClient(Ada, Yard)->LoadBlueprintIntoDesigner(Crib, Player), EBlueprintDesignerLoadResult::BDLR_Success);
	Advance(1);
	EXPECT_EQ(Yard->GetBuildablesInBlueprintDesigner().Num(), 1);
	IKRUseableInterface::Execute_UnregisterInteractingPlayer(Yard, Ada.ServerCharacter);
}

TEST_F(Play, AClientWhoClicksThroughHisBlueprintsSoonHasTheLastOneInHisYard)
{
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	const FTestBuilder& Ada = Hire();
	auto* const Player = CastChecked<AKRPlayerController>(Ada.World.GetPlayer());
	for (const TCHAR* const Name : { TEXT("Corncrib"), TEXT("Smelter") })
	{
		PutInside(Yard, *(FString(TEXT("Machines/Build_")) + Name), *(FString(TEXT("Machines/Recipe_")) + Name));
		ASSERT_TRUE(Save(Ada, Yard, Name));
		// Each building is cleared after its save, so that the second blueprint contains the
		// smelter alone and the yard is empty before the clicks begin.
		OnClient(Ada, Yard)->DismantleCurrentBuildables(Player);
		Advance(3);
	}
	constexpr int32 NumClicks = 20;
	for (int32 Click = 0; Click < NumClicks; ++Click)
	{
		// Nineteen clicks ask for the corncrib and the last for the smelter, 0.1 apart. The result
		// of a single call is not checked, because just the final state counts.
		const TCHAR* const Name = Click < NumClicks - 1 ? TEXT("Corncrib") : TEXT("Smelter");
		OnClient(Ada, Yard)->LoadBlueprintIntoDesigner(AKRBlueprintSubsystem::Get(Ada.World.Get())->FindBlueprintDescriptor(Name), Player);
		Advance(0.1);
	}
	Advance(1.5);
	// Soon after the last click the yard must hold one building. More would mean that loads had
	// piled up on each other, and a corncrib that the last click was lost.
	ASSERT_EQ(Yard->GetBuildablesInBlueprintDesigner().Num(), 1);
	EXPECT_TRUE(Yard->GetBuildablesInBlueprintDesigner()[0]->IsA(LoadContentClass(TEXT("Machines/Build_Smelter"))));
}

class LocalPlay : public Play, public testing::WithParamInterface<ENetMode>
{
public:
	LocalPlay()
		: Play(GetParam())
	{}
};

// Server and client are the same world here, so a step that relies on a message from one to the
// other shows up as a failure.
TEST_P(LocalPlay, APlayerAtTheServersOwnMachineSavesPlacesClearsAndLoads)
{
	FString Error;
	// The local player must exist before Hire, which is told to use the server's world as the
	// client's as well.
	Server.GetGameInstance()->CreateLocalPlayer(0, Error, true);
	const FTestBuilder& Ada = Hire(Server, Server, FVector(-3500, 0, 0));
	auto* const Controller = CastChecked<AKRPlayerController>(Server.GetPlayer());
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	PutInside(Yard, TEXT("Machines/Build_Corncrib"), TEXT("Machines/Recipe_Corncrib"));
	UKRBlueprintDescriptor* const Blueprint = Save(Ada, Yard, TEXT("Crib"));
	ASSERT_TRUE(Blueprint);

	const int32 NumClay = Ada.Count(Clay);
	Choose(Ada, TEXT("Crib"));
	Ada.LookAt(Site + FVector(-6000, 0, 0));
	Ada.Click();
	Advance(2);
	EXPECT_EQ(CountPlaced(Server), 1);
	EXPECT_LT(Ada.Count(Clay), NumClay);

	Yard->DismantleCurrentBuildables(Controller);
	// On the server itself, clearing and loading take effect within the call, so the counts are
	// read without advancing time.
	EXPECT_EQ(Yard->GetBuildablesInBlueprintDesigner().Num(), 0);
	EXPECT_EQ(Yard->LoadBlueprintIntoDesigner(Blueprint, Controller), EBlueprintDesignerLoadResult::BDLR_Success);
	EXPECT_EQ(Yard->GetBuildablesInBlueprintDesigner().Num(), 1);
}

INSTANTIATE_TEST_SUITE_P(Modes, LocalPlay, testing::Values(NM_Standalone, NM_ListenServer));

TEST_F(Play, APlayerLearnsThatHisBlueprintIsNotSaved)
{
	AKRBuildableBlueprintDesigner* const Yard = PutYard();
	const FTestBuilder& Ada = Hire();
	PutInside(Yard, TEXT("Machines/Build_Corncrib"), TEXT("Machines/Recipe_Corncrib"));
	UKRBlueprintDescriptor* const Crib = Save(Ada, Yard, TEXT("Crib"));
	ASSERT_TRUE(Crib);
	// The reference leads to the subsystem's own array. Filling it with the same descriptor makes
	// the session look full at 2000 entries without writing that many files.
	auto& Blueprints = ValueOf<TArray<TObjectPtr<UKRBlueprintDescriptor>>>(AKRBlueprintSubsystem::Get(Server.Get()), TEXT("mAllBlueprintDescriptors"));
	while (Blueprints.Num() < 2000)
	{
		Blueprints.Add(Crib);
	}

	auto* const Player = CastChecked<AKRPlayerController>(Ada.World.GetPlayer());
	const auto SaveAndReadChat = [&](const FString& Name)
	{
		FBlueprintRecord Record;
		Record.BlueprintName = Name;
		OnClient(Ada, Yard)->SaveBlueprint(Record, Player);
		Advance(5);
		TArray<FChatMessageStruct> Messages;
		AKRChatManager::Get(Ada.World.Get())->GetReceivedChatMessages(Messages);
		// The newest message is taken as the answer; an empty string means that the chat has
		// received nothing.
		return Messages.IsEmpty() ? FString() : Messages.Last().MessageString;
	};
	// Saving under an existing name needs no additional room, so it must work in a full session
	// without a complaint.
	EXPECT_FALSE(SaveAndReadChat(TEXT("Crib")).Contains(TEXT("Crib"))) << "A blueprint may be saved again.";
	EXPECT_TRUE(SaveAndReadChat(TEXT("Barn")).Contains(TEXT("'Barn' is not saved"))) << "The session has no room for it.";
	// One character more than the longest permitted name is refused for another reason, and with
	// another message than the full session.
	EXPECT_TRUE(SaveAndReadChat(FString::ChrN(UKRBlueprintDescriptor::MaxNameLength + 1, TEXT('w'))).Contains(TEXT("could not be saved")));
	// The client's list is not padded like the server's. One entry means that neither refused
	// blueprint was added there.
	EXPECT_EQ(AKRBlueprintSubsystem::Get(Ada.World.Get())->GetAllBlueprintDescriptors().Num(), 1);
	// The yard has to go on showing the last blueprint that was really saved, not the name of a
	// refused one.
	EXPECT_EQ(OnClient(Ada, Yard)->GetCurrentBlueprintRecord().BlueprintName, TEXT("Crib"));
}
