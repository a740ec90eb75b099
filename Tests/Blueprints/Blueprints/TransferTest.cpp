/*
 * Checks how blueprints, their descriptions, the menu and deletions travel between the server and
 * its clients. The tests save on the server, let time pass and mostly compare lists and files
 * through HasBlueprintsOf; NetSockets::SetLocalConditions makes the line slow or lossy where
 * timing matters. For orders of arrival that are hard to provoke, a test calls the receiving
 * functions of the client itself, with ReceiveManifest taking the place of replication. Server is
 * the world opened with the fixture, so a test that restarts it has to go on with the world that
 * Restart returns.
 */
#include "BlueprintFixture.h"
#include "Blueprints/KRBlueprintRemoteCallObject.h"
#include "FindActor.h"
#include "Net/NetSocket.h"
#include "Player/KRPlayerState.h"
#include "SeedOf.h"
#include "SetValue.h"
#include "ShoppingList/KRShoppingListComponent.h"
#include "ShoppingList/KRShoppingListObject.h"
#include "ValueOf.h"

namespace
{
	class BlueprintTransfer : public FBlueprintFixture
	{
	public:
		// The conditions are global and would otherwise still hold for the next test in this
		// process.
		~BlueprintTransfer() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

		/** Saves as many poles as a blueprint. Each makes the file larger. */
		void SavePoles(const TCHAR* Name, int32 Num)
		{
			TArray<AKRBuildable*> Poles;
			for (int32 Index = 0; Index < Num; ++Index)
			{
				Poles.Add(SpawnPole(Server, FVector(3000 + 300 * Index, 0, 0)));
			}
			ASSERT_TRUE(Save(Server, Name, Poles));
			for (AKRBuildable* const Pole : Poles)
			{
				Pole->Destroy();
			}
		}

		bool HasServersBlueprints(FTestWorld& Client) const { return HasBlueprintsOf(Server, Client); }

		/** Returns whether the client lists the same blueprints as the server, with the same prices, and has the same files for them. */
		static bool HasBlueprintsOf(FTestWorld& Origin, FTestWorld& Client)
		{
			const auto& Originals = BlueprintsOf(Origin).GetAllBlueprintDescriptors();
			// The same count, and each original found by name below, together mean that neither
			// side has a blueprint more.
			bool bIsEqual = BlueprintsOf(Client).GetAllBlueprintDescriptors().Num() == Originals.Num();
			for (const UKRBlueprintDescriptor* const Original : Originals)
			{
				const FString Name = Original->GetItemNameFromInstanceAsString();
				const UKRBlueprintDescriptor* const Copy = BlueprintsOf(Client).FindBlueprintDescriptor(Name);
				TArray<FItemAmount> Price, CopiedPrice;
				Original->GetBlueprintCost(Price);
				if (Copy)
				{
					Copy->GetBlueprintCost(CopiedPrice);
				}
				// Copy is tested first because it may be null, and an empty price is ruled out
				// before the first entries are read. Of a price, the number of entries and the
				// first amount are compared.
				bIsEqual &= Copy && Price.Num() == CopiedPrice.Num() && (Price.IsEmpty() || Price[0].Amount == CopiedPrice[0].Amount);
				bIsEqual &= Copy && Copy->GetItemDescriptionFromInstance().ToString() == Original->GetItemDescriptionFromInstance().ToString();
				for (const TCHAR* const Extension : { TEXT(".sbp"), TEXT(".sbpcfg") })
				{
					TArray<uint8> File, CopiedFile;
					FFileHelper::LoadFileToArray(File, *GetPath(Origin, Name + Extension), FILEREAD_Silent);
					FFileHelper::LoadFileToArray(CopiedFile, *GetPath(Client, Name + Extension), FILEREAD_Silent);
					// A file that the server itself lacks counts as a difference, so two failed
					// reads do not pass as equal.
					bIsEqual &= File.Num() > 0 && File == CopiedFile;
				}
			}
			return bIsEqual;
		}

		void Describe(FTestWorld& World, const TCHAR* Name, const TCHAR* Description)
		{
			UKRBlueprintDescriptor* const Descriptor = BlueprintsOf(World).FindBlueprintDescriptor(Name);
			// Works on a copy of the record, so the fields other than the description go back
			// unchanged.
			FBlueprintRecord Record = Descriptor->GetDescriptorAsRecord();
			Record.BlueprintDescription = Description;
			Descriptor->UpdateData(Record);
		}

		/** Lets a client receive another manifest than the server has. */
		static void ReceiveManifest(FTestWorld& Client, const FBlueprintManifest& Manifest)
		{
			AKRBlueprintSubsystem& Blueprints = BlueprintsOf(Client);
			// Writes the replicated property and then calls its notification by hand, as
			// replication would. The manifest of the server does not change.
			SetValue(&Blueprints, TEXT("mServerManifest"), Manifest);
			Blueprints.ProcessEvent(Blueprints.FindFunctionChecked(TEXT("OnRep_ServerManifest")), nullptr);
		}

		FTestWorld& Server = Open();
	};
}

TEST_F(BlueprintTransfer, EveryClientEndsWithTheServersFilesOverABadLine)
{
	NetSockets::SetLocalConditions({ .Delay = 0.03, .Jitter = 0.03, .Loss = 0.05, .Duplicates = 0.05, .Seed = SeedOf(1) });
	SavePoles(TEXT("Row"), 40);
	SavePoles(TEXT("Pair"), 2);
	SavePoles(TEXT("Doomed"), 3);
	FTestWorld& Ada = OpenClient(Server, TEXT("?Name=Ada"));
	Advance(0.5);

	// In the middle of her first download, everything changes.
	SavePoles(TEXT("Row"), 60);
	BlueprintsOf(Server).DeleteBlueprintDescriptor(BlueprintsOf(Server).FindBlueprintDescriptor(TEXT("Doomed")));
	FTestWorld& Ben = OpenClient(Server, TEXT("?Name=Ben"));
	// Row has gone from 40 to 60 to 20 poles. Since the last file is smaller than the one before,
	// leftovers of a longer download would make the files differ.
	SavePoles(TEXT("Row"), 20);
	SavePoles(TEXT("New"), 1);
	EXPECT_TRUE(AdvanceUntil([&] { return HasServersBlueprints(Ada) && HasServersBlueprints(Ben); }, 120));

	// An edit of one player reaches all, and so does a deletion. Those who are away hear of both when they return.
	CloseWorld(Ben);
	Describe(Ada, TEXT("Pair"), TEXT("Two poles"));
	// Waits for the edit to reach the server, so that Ben, who is away, can learn of it only from
	// the server when he joins again.
	EXPECT_TRUE(AdvanceUntil(
		[&] { return BlueprintsOf(Server).FindBlueprintDescriptor(TEXT("Pair"))->GetItemDescriptionFromInstance().ToString() == TEXT("Two poles"); }, 10));
	BlueprintsOf(Ada).DeleteBlueprintDescriptor(BlueprintsOf(Ada).FindBlueprintDescriptor(TEXT("New")));
	FTestWorld& BenAgain = OpenClient(Server, TEXT("?Name=Ben"));
	EXPECT_TRUE(AdvanceUntil([&] { return HasServersBlueprints(Ada) && HasServersBlueprints(BenAgain); }, 60));
	// Row and Pair are left; equal lists alone would not show that Doomed and New are gone.
	EXPECT_EQ(BlueprintsOf(Server).GetAllBlueprintDescriptors().Num(), 2);
}

TEST_F(BlueprintTransfer, AnEditThatOvertakesTheFileIsKept)
{
	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	SavePoles(TEXT("Row"), 1);
	FTestWorld& Ada = OpenClient(Server, TEXT("?Name=Ada"));
	ASSERT_TRUE(AdvanceUntil([&] { return HasServersBlueprints(Ada); }, 30));
	FBlueprintRecord Edited = BlueprintsOf(Ada).FindBlueprintDescriptor(TEXT("Row"))->GetDescriptorAsRecord();
	Edited.BlueprintDescription = TEXT("Edited");

	SavePoles(TEXT("Row"), 2);
	// Once Ada lists Row as missing, she knows of the new file but does not have it yet.
	ASSERT_TRUE(AdvanceUntil([&] { return !ValueOf<TArray<FBlueprintNameAndHash>>(&BlueprintsOf(Ada), TEXT("mMissingClientBlueprints")).IsEmpty(); }, 10));
	Advance(0.1);
	// Calls the receiving side directly, so the edit arrives ahead of the file. The server never
	// hears of it, so the record that comes with the file has the old description and must not
	// win.
	BlueprintsOf(Ada).Multicast_BroadcastBlueprintRecordChanges_Implementation({ Edited });
	Advance(2.0);
	EXPECT_EQ(BlueprintsOf(Ada).FindBlueprintDescriptor(TEXT("Row"))->GetItemDescriptionFromInstance().ToString(), TEXT("Edited"));
}

TEST_F(BlueprintTransfer, AChangeOfTheMenuThatAnotherPlayerUndoesAtOnceIsUndoneForAll)
{
	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	SavePoles(TEXT("Row"), 1);
	FTestWorld& Ada = OpenClient(Server, TEXT("?Name=Ada"));
	FTestWorld& Ben = OpenClient(Server, TEXT("?Name=Ben"));
	ASSERT_TRUE(AdvanceUntil([&] { return HasServersBlueprints(Ada) && HasServersBlueprints(Ben); }, 30));
	Advance(1.0);
	const auto CategoriesOf = [](FTestWorld& World)
	{
		TArray<UKRBlueprintCategory*> Categories;
		BlueprintsOf(World).GetAllBlueprintCategories(Categories);
		return Categories;
	};
	BlueprintsOf(Ben).SetBlueprintCategories(CategoriesOf(Ben)); // The server has the layout of a client from now on, so Ben sets the same one again below.
	Advance(1.0);
	const int32 NumBefore = CategoriesOf(Server).Num();

	TArray<UKRBlueprintCategory*> More = CategoriesOf(Ada);
	More.AddUnique(BlueprintsOf(Ada).CreateBlueprintCategory(FText::FromString(TEXT("Poles")), 1, 5.f));
	BlueprintsOf(Ada).SetBlueprintCategories(More);
	// Sent in the same frame as the change by Ada. If the server handles both in one frame, its
	// layout ends as it began, and replication that compares values finds nothing to send to her.
	BlueprintsOf(Ben).SetBlueprintCategories(CategoriesOf(Ben));
	// The menu of Ada changes at once, before the server answers, so there is something to undo.
	EXPECT_EQ(CategoriesOf(Ada).Num(), NumBefore + 1);
	Advance(2.0);
	EXPECT_EQ(CategoriesOf(Server).Num(), CategoriesOf(Ben).Num());
	EXPECT_EQ(CategoriesOf(Ada).Num(), CategoriesOf(Server).Num());
}

TEST_F(BlueprintTransfer, AClientWhoseDownloadWasCutByARestartGetsWholeFiles)
{
	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	SavePoles(TEXT("Row"), 100);
	FTestWorld& Ada = OpenClient(Server, TEXT("?Name=Ada"), { .bWaitForBody = false });
	Advance(0.3);
	// The download must still be running, or the restart would cut nothing.
	ASSERT_FALSE(HasServersBlueprints(Ada));
	FTestWorld& Loaded = Restart(Server);
	CloseWorld(Ada);
	FTestWorld& AdaAgain = OpenClient(Loaded, TEXT("?Name=Ada"));
	// Server refers to the world before the restart, so the comparison names Loaded.
	EXPECT_TRUE(AdvanceUntil([&] { return HasBlueprintsOf(Loaded, AdaAgain); }, 30));
	EXPECT_EQ(Place(Loaded, TEXT("Row"), FTransform::Identity).Num(), 100);
}

TEST_F(BlueprintTransfer, AFileThatTheServerHasLostDoesNotHoldUpTheOthers)
{
	SavePoles(TEXT("Row"), 1);
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	ASSERT_TRUE(AdvanceUntil([&] { return HasServersBlueprints(Client); }, 30));
	CloseWorld(Client);
	ASSERT_TRUE(IFileManager::Get().Delete(*GetPath(Server, TEXT("Row.sbp"))));
	SavePoles(TEXT("Pair"), 2);
	FTestWorld& ClientAgain = OpenClient(Server, TEXT("?Name=Ada"));
	// Waits for Pair only: HasServersBlueprints can no longer be true, since the server has no
	// file for Row.
	EXPECT_TRUE(AdvanceUntil([&] { return BlueprintsOf(ClientAgain).FindBlueprintDescriptor(TEXT("Pair")) != nullptr; }, 10));
}

TEST_F(BlueprintTransfer, ABlueprintThatIsSavedAgainAtTheMomentOfItsDeletionReachesTheClients)
{
	const TArray<AKRBuildable*> Poles = { SpawnPole(Server, FVector(3000, 0, 0)) };
	ASSERT_TRUE(Save(Server, TEXT("Row"), Poles));
	FTestWorld& Ada = OpenClient(Server, TEXT("?Name=Ada"));
	ASSERT_TRUE(AdvanceUntil([&] { return HasServersBlueprints(Ada); }, 30));
	BlueprintsOf(Server).DeleteBlueprintDescriptor(BlueprintsOf(Server).FindBlueprintDescriptor(TEXT("Row")));
	ASSERT_TRUE(Save(Server, TEXT("Row"), Poles));
	// The old files of Ada may still match at first; without this wait, the check could pass
	// before news of the deletion arrived.
	Advance(0.5);
	EXPECT_TRUE(AdvanceUntil([&] { return HasServersBlueprints(Ada); }, 10));
}

TEST_F(BlueprintTransfer, ABlueprintThatReturnsToTheManifestReturnsToAClientWhoStillHasItsFile)
{
	SavePoles(TEXT("Row"), 1);
	FTestWorld& Ada = OpenClient(Server, TEXT("?Name=Ada"));
	ASSERT_TRUE(AdvanceUntil([&] { return HasServersBlueprints(Ada); }, 30));
	const FBlueprintManifest WithRow = ValueOf<FBlueprintManifest>(&BlueprintsOf(Ada), TEXT("mServerManifest"));
	// On a bad line, the manifest may overtake the call that announces the deletion, which then finds no descriptor and leaves the file.
	ReceiveManifest(Ada, FBlueprintManifest());
	EXPECT_FALSE(HasServersBlueprints(Ada));
	ReceiveManifest(Ada, WithRow);
	EXPECT_TRUE(AdvanceUntil([&] { return HasServersBlueprints(Ada); }, 10));
}

TEST_F(BlueprintTransfer, ABlueprintThatIsDeletedInTheFrameOfItsArrivalReturnsWhenItIsSavedAgain)
{
	FTestWorld& Ada = OpenClient(Server, TEXT("?Name=Ada"));
	SavePoles(TEXT("Row"), 1);
	ASSERT_TRUE(AdvanceUntil([&] { return !ValueOf<TArray<FBlueprintNameAndHash>>(&BlueprintsOf(Ada), TEXT("mMissingClientBlueprints")).IsEmpty(); }, 10));
	const FBlueprintManifest WithRow = ValueOf<FBlueprintManifest>(&BlueprintsOf(Ada), TEXT("mServerManifest"));
	// Hands Ada the finished download, with the empty manifest right after it and no frame in
	// between.
	BlueprintsOf(Ada).ReceiveFinalFileData(
		ReadFile(GetPath(Server, TEXT("Row.sbp"))), BlueprintsOf(Server).FindBlueprintDescriptor(TEXT("Row"))->GetDescriptorAsRecord());
	ReceiveManifest(Ada, FBlueprintManifest());
	// Gives work left over from the arrival time to run; it must not list Row, which the manifest
	// no longer has.
	Advance(0.5);
	EXPECT_FALSE(HasServersBlueprints(Ada));
	ReceiveManifest(Ada, WithRow);
	EXPECT_TRUE(AdvanceUntil([&] { return HasServersBlueprints(Ada); }, 10));
}

TEST_F(BlueprintTransfer, ADeletedBlueprintLeavesTheShoppingLists)
{
	SavePoles(TEXT("Row"), 1);
	SavePoles(TEXT("Pair"), 2);
	FTestWorld& Ada = OpenClient(Server, TEXT("?Name=Ada"));
	ASSERT_TRUE(AdvanceUntil([&] { return HasServersBlueprints(Ada); }, 30));
	// List is the copy that the server has of what Ada edits in OwnList.
	const UKRShoppingListComponent* const List = FindActor<AKRPlayerState>(Server)->GetShoppingListComponent();
	UKRShoppingListComponent* const OwnList = FindActor<AKRPlayerState>(Ada)->GetShoppingListComponent();
	for (const TCHAR* const Name : { TEXT("Row"), TEXT("Pair") })
	{
		NewObject<UKRShoppingListObject_Object>(OwnList)->Init(BlueprintsOf(Ada).FindBlueprintDescriptor(Name), 3);
	}
	ASSERT_TRUE(AdvanceUntil([&] { return List->GetBlueprintEntries().Num() == 2; }, 5));

	// One is deleted by the server while the player wants another of it, the other by the player.
	bool bIsListed = false;
	BlueprintsOf(Server).DeleteBlueprintDescriptor(BlueprintsOf(Server).FindBlueprintDescriptor(TEXT("Row")));
	// Made in the same frame as the deletion, so the two cross on the way. A change to an entry
	// whose blueprint is gone must not bring it back.
	OwnList->GetShoppingListObjectFromObject(BlueprintsOf(Ada).FindBlueprintDescriptor(TEXT("Row")), bIsListed)->IncreaseAmount(1);
	EXPECT_TRUE(AdvanceUntil([&] { return List->GetBlueprintEntries().Num() == 1 && OwnList->GetBlueprintEntries().Num() == 1; }, 5));
	BlueprintsOf(Ada).DeleteBlueprintDescriptor(BlueprintsOf(Ada).FindBlueprintDescriptor(TEXT("Pair")));
	EXPECT_TRUE(AdvanceUntil([&] { return List->GetBlueprintEntries().IsEmpty(); }, 5));
	TArray<UKRShoppingListObject*> Objects;
	OwnList->GetShoppingListObjects(Objects);
	EXPECT_TRUE(Objects.IsEmpty());
}

TEST_F(BlueprintTransfer, ADeletionAlsoDropsAnEditThatWaitsToBeSent)
{
	SavePoles(TEXT("Row"), 1);
	Advance(1.5);
	Describe(Server, TEXT("Row"), TEXT("One pole"));
	BlueprintsOf(Server).DeleteBlueprintDescriptor(BlueprintsOf(Server).FindBlueprintDescriptor(TEXT("Row")));
	Advance(0.1);
	// The edit was still waiting when the blueprint was deleted; writing it now would bring the
	// description file back.
	EXPECT_FALSE(IFileManager::Get().FileExists(*GetPath(Server, TEXT("Row.sbpcfg"))));
}

TEST_F(BlueprintTransfer, HostileRequestsAreRefusedAndChangeNoFile)
{
	SavePoles(TEXT("Row"), 1);
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	ASSERT_TRUE(AdvanceUntil([&] { return HasServersBlueprints(Client); }, 30));
	auto* const Calls = UKRRemoteCallObject::GetOfFirstPlayer<UKRBlueprintRemoteCallObject>(Client.Get());
	// Offsets before the start and far past the end of the file, including both limits of the
	// type, where further arithmetic could overflow.
	for (const int32 Progress : { -1, MIN_int32, MAX_int32, 1'000'000 })
	{
		Calls->Server_RequestFileData(TEXT("Row"), Progress);
	}
	Calls->Server_RequestFileData(TEXT("../../secret"), 0);

	FBlueprintRecord Stranger;
	Stranger.BlueprintName = TEXT("Stranger");
	FBlueprintRecord TooLong;
	TooLong.BlueprintName = TEXT("Row");
	TooLong.BlueprintDescription = FString::ChrN(60'000, TEXT('x'));
	// One record names no known blueprint, the other a known one with a description of 60,000
	// characters.
	Calls->Server_SetBlueprintRecordData({ Stranger, TooLong });
	Advance(3);
	EXPECT_TRUE(HasServersBlueprints(Client));
	for (FTestWorld* const World : { &Server, &Client })
	{
		TArray<FString> Names;
		IFileManager::Get().FindFiles(Names, *GetPath(*World, TEXT("*")), true, false);
		EXPECT_EQ(Names.Num(), 2);
		// If both sides had taken the long description, their files would still match; only the
		// size tells.
		EXPECT_LT(ReadFile(GetPath(*World, TEXT("Row.sbpcfg"))).Num(), 1000);
	}
}
