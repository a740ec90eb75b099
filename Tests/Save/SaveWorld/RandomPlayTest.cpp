/*
 * Tests saving by random play against a model. Changes to crates are made twice, in the world and
 * in a map of expected values by name, and after each step both have to agree, also in their
 * number. A save copies the model, and going back to that save brings the copy back, while a
 * restart has to keep everything. Crates of a level that is streamed out stay in the model but are
 * neither picked nor compared until it is visible again. The choices come from one seeded stream,
 * and a failure prints the steps that led to it.
 */
#include "SaveBothWays.h"
#include "SaveWorldFixture.h"

#include "Math/RandomStream.h"
#include "Rounds.h"

#include <algorithm>
#include <map>

namespace
{
	// The defaults describe a crate that nobody has touched. The friend is kept by name, because
	// each load makes new objects, and an empty label stands for none.
	struct FExpectedCrate
	{
		FString LevelName;
		FVector Location = FVector::ZeroVector;
		int32 Number = 0;
		FString Friend, Label;
		/** What only a stocked crate has. */
		int32 Amount = INDEX_NONE;
		TArray<int32> Seals;
		bool bIsSealed = false;
	};

	const TCHAR* const StreamedLevel = TEXT("SaveWorldLater");
}

/** Plays at random, saves, restarts and streams a level, and compares the world's crates with a simple model after each step. */
class FRandomPlay : public FSaveWorld
{
public:
	void Play(const TCHAR* InMap, int32 Seed, int32 InNumSteps)
	{
		Map = InMap;
		Random.Initialize(SeedOf(Seed));
		World = &Open(FString(), Map);
		// Without this level, the choices from 65 to 79 in TakeStep fall through to a save.
		bHasStreamedLevel = (*World)->GetLevelStreamingForPackageName(TEXT("/Tests/Maps/SaveWorldLater")) != nullptr;
		bIsStreamedIn = false;
		Model.clear();
		SavedModel.clear();
		for (TActorIterator<ACrate> It(*World); It; ++It)
		{
			// Gives only level and location; the other members keep their defaults.
			Of(It->GetName()) = { FObjectReferenceDisc(*It).LevelName, It->GetActorLocation() };
		}
		Model.erase(TEXT("StandIn")); // is never saved
		if (bHasStreamedLevel)
		{
			// These two stand in a level that is not loaded yet, so the iterator cannot have found
			// them and their places are written down here.
			Of(TEXT("KeptLater")) = { StreamedLevel, FVector(100, 200, 0) };
			Of(TEXT("DoomedLater")) = { StreamedLevel, FVector(200, 200, 0) };
		}

		FString History;
		// Stops at the first failure, so the last line of the history is the step that broke
		// something.
		for (NumSteps = 0; NumSteps < InNumSteps && !HasFailure(); ++NumSteps)
		{
			History += TakeStep() + TEXT("\n");
			Compare();
		}
		EXPECT_FALSE(HasFailure()) << TCHAR_TO_UTF8(*History);
		CloseWorld(*World);
	}

private:
	// Adds an entry if there is none, which MakeCrateBeside relies on. References into a std::map
	// stay valid while others are added.
	FExpectedCrate& Of(const FString& Name) { return Model[Name]; }

	bool IsThere(const FExpectedCrate& Crate) const { return bIsStreamedIn || Crate.LevelName != StreamedLevel; }

	/** A load restores the always loaded levels before all others, so it cannot keep references to what the others make. */
	static bool CanKeep(const FExpectedCrate& Crate, const FExpectedCrate& Friend, const FString& FriendName)
	{
		const bool bIsMadeInCell = Friend.LevelName.Contains(TEXT("_Main_")) && FriendName.StartsWith(TEXT("Made"));
		// Two crates of the streamed level may refer to each other, but a crate of the persistent
		// level may not refer to one of them.
		return Friend.LevelName == Crate.LevelName || (Friend.LevelName != StreamedLevel && !bIsMadeInCell);
	}

	/** Returns the name of a crate that is in the world. */
	FString Pick()
	{
		TArray<FString> Names;
		for (const auto& [Name, Crate] : Model)
		{
			if (IsThere(Crate))
			{
				Names.Add(Name);
			}
		}
		// Never empty, since ChangeCrate does not destroy the last three crates outside the
		// streamed level. The map is sorted by name, so a seed picks the same crates each time.
		return Names[Random.RandHelper(Names.Num())];
	}

	/** Returns what was done. */
	FString TakeStep()
	{
		// Below 65 the same number also selects the change: up to 11 makes a crate, up to 17
		// destroys one, up to 34 sets a friend, up to 44 a label, up to 54 restocks, and the rest
		// numbers and moves.
		const int32 Choice = Random.RandHelper(100);
		if (Choice < 65)
		{
			return ChangeCrate(Pick(), Choice);
		}
		if (Choice < 80 && bHasStreamedLevel)
		{
			// 0 unloads the level, 1 loads it hidden and 2 shows it. Only in the last case do its
			// crates count as being in the world.
			const int32 State = Random.RandHelper(3);
			Stream(*World, State > 0, State > 1);
			bIsStreamedIn = State > 1;
			return FString::Printf(TEXT("stream the level %s"), State == 0 ? TEXT("out") : State == 1 ? TEXT("in, but hide it") : TEXT("in"));
		}
		if (Choice < 84)
		{
			Save();
			SavedModel = Model;
			return TEXT("save");
		}
		// Before the first save there is nothing to go back to, and the choice falls through to a
		// restart.
		if (Choice < 87 && !SavedModel.empty())
		{
			CloseWorld(*World);
			World = &Load(TEXT("Old"), Map);
			Model = SavedModel;
			bIsStreamedIn = false;
			return TEXT("go back to the save");
		}
		if (Choice < 92)
		{
			World = &Restart(*World, Map);
			bIsStreamedIn = false;
			return TEXT("restart");
		}
		Tick();
		// Now destroyed crates and replaced labels really vanish, so a reference that was kept by
		// mistake shows in the comparison.
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		return TEXT("collect garbage");
	}

	/** Every crate is told of each save once before and once after, in whatever level it stands. */
	void Save()
	{
		for (TActorIterator<ACrate> It(*World); It; ++It)
		{
			It->NumPreSaves = It->NumPostSaves = 0;
		}
		SaveBothWays(*World, TEXT("Old"));
		// The number of saves is read from one crate, and all others have to agree with it.
		const int32 NumSaves = Find(*World, *Pick())->NumPreSaves;
		EXPECT_GE(NumSaves, 2);
		for (TActorIterator<ACrate> It(*World); It; ++It)
		{
			const int32 NumExpected = It->GetName() == TEXT("StandIn") ? 0 : NumSaves;
			EXPECT_EQ(It->NumPreSaves, NumExpected) << TCHAR_TO_UTF8(*It->GetName());
			EXPECT_EQ(It->NumPostSaves, NumExpected) << TCHAR_TO_UTF8(*It->GetName());
		}
	}

	FString ChangeCrate(const FString& Name, int32 Choice)
	{
		ACrate* const Crate = Find(*World, *Name);
		FExpectedCrate& Expected = Of(Name);
		if (Choice < 12)
		{
			return MakeCrateBeside(*Crate);
		}
		const auto IsAlwaysThere = [](const auto& Each) { return Each.second.LevelName != StreamedLevel; };
		// Checked before the removal, so at least three such crates remain.
		if (Choice < 18 && std::ranges::count_if(Model, IsAlwaysThere) > 3)
		{
			Crate->Destroy();
			Model.erase(Name);
			// The world's pointers to the destroyed crate become invalid, which Compare reads as
			// no friend. SavedModel stays as it is, for in that save the crate still exists.
			for (auto& [OtherName, Other] : Model)
			{
				Other.Friend = Other.Friend == Name ? FString() : Other.Friend;
			}
			return TEXT("destroy ") + Name;
		}
		if (Choice < 35)
		{
			// May be the crate itself, which is a reference worth testing, too.
			const FString Friend = Pick();
			const bool bIsKept = Random.RandHelper(4) > 0 && CanKeep(Expected, Of(Friend), Friend);
			Crate->Friend = bIsKept ? Find(*World, *Friend) : nullptr;
			Expected.Friend = bIsKept ? Friend : FString();
			return FString::Printf(TEXT("the friend of %s is '%s'"), *Name, *Expected.Friend);
		}
		if (Choice < 45)
		{
			// In two of three cases a new object replaces the label, even if there was one.
			Crate->Label = Random.RandHelper(3) > 0 ? NewObject<UCrateLabel>(Crate) : nullptr;
			Expected.Label = Crate->Label ? FString::FromInt(NumSteps) : FString();
			if (Crate->Label)
			{
				Crate->Label->Text = Expected.Label;
			}
			return FString::Printf(TEXT("the label of %s is '%s'"), *Name, *Expected.Label);
		}
		if (AStockedCrate* const Stocked = Cast<AStockedCrate>(Crate); Stocked && Choice < 55)
		{
			Stocked->Stock.Amount = Expected.Amount = Random.RandHelper(3) * 3;
			Stocked->Lid->bIsSealed = Expected.bIsSealed = Random.RandHelper(2) == 0;
			// The first is at most 4, so the two never coincide and the array has as many elements
			// as the set made from it.
			Expected.Seals = { Random.RandHelper(5), 7 };
			Stocked->Seals = TSet<int32>(Expected.Seals);
			return TEXT("restock ") + Name;
		}
		Crate->Number = Expected.Number = Random.RandHelper(7);
		// The step number as a coordinate makes each move lead to a new place.
		Expected.Location = FVector(Random.RandHelper(1000), NumSteps, 10);
		Crate->SetActorLocation(Expected.Location);
		return TEXT("number and move ") + Name;
	}

	FString MakeCrateBeside(const ACrate& Neighbour)
	{
		// Steps are never counted back, not even by a return to the save, so no name is used twice
		// in one play.
		const FString Name = FString::Printf(TEXT("Made_%d"), NumSteps);
		FExpectedCrate& Expected = Of(Name);
		Expected = { Of(Neighbour.GetName()).LevelName, FVector(NumSteps, 0, 50), NumSteps };
		if (Random.RandHelper(2) == 0)
		{
			Spawn(*World, *Name, NumSteps, Neighbour.GetLevel(), Expected.Location);
		}
		else
		{
			// Such a crate begins with itself as friend, an amount of 6, three seals and a sealed
			// lid. The test sets none of this and only expects it.
			Spawn<AStockedCrate>(*World, *Name, NumSteps, Neighbour.GetLevel(), Expected.Location);
			Expected.Friend = Name;
			Expected.Amount = 6;
			Expected.Seals = { 1, 2, 3 };
			Expected.bIsSealed = true;
		}
		return FString::Printf(TEXT("make %s in %s"), *Name, *Expected.LevelName);
	}

	void Compare() const
	{
		int32 NumExpected = 0;
		for (const auto& [Name, Expected] : Model)
		{
			if (!IsThere(Expected))
			{
				continue;
			}
			++NumExpected;
			SCOPED_TRACE(TCHAR_TO_UTF8(*Name));
			const ACrate* const Crate = Find(*World, *Name);
			// Leaves Compare at once, as the lines below dereference the crate.
			ASSERT_TRUE(Crate);
			EXPECT_EQ(FObjectReferenceDisc(Crate).LevelName, Expected.LevelName);
			EXPECT_EQ(Crate->GetActorLocation(), Expected.Location);
			EXPECT_EQ(Crate->Number, Expected.Number);
			EXPECT_EQ(IsValid(Crate->Friend) ? Crate->Friend->GetName() : FString(), Expected.Friend);
			EXPECT_EQ(Crate->Label ? Crate->Label->Text : FString(), Expected.Label);
			if (const AStockedCrate* const Stocked = Cast<AStockedCrate>(Crate))
			{
				EXPECT_EQ(Stocked->Stock.Amount, Expected.Amount);
				EXPECT_EQ(Stocked->Lid->bIsSealed, Expected.bIsSealed);
				// Equal numbers and inclusion together mean equal sets, in whatever order.
				EXPECT_TRUE(Stocked->Seals.Num() == Expected.Seals.Num() && Stocked->Seals.Includes(TSet<int32>(Expected.Seals)));
			}
		}
		// The loop above finds what is missing; this count finds what is too much, such as a
		// destroyed crate that has come back.
		int32 NumCrates = 0;
		for (TActorIterator<ACrate> It(*World); It; ++It)
		{
			NumCrates += It->GetName() != TEXT("StandIn");
		}
		EXPECT_EQ(NumCrates, NumExpected);
	}

	const TCHAR* Map = nullptr;
	FTestWorld* World = nullptr;
	FRandomStream Random;
	int32 NumSteps = 0;
	std::map<FString, FExpectedCrate> Model, SavedModel;
	bool bHasStreamedLevel = false;
	bool bIsStreamedIn = false;
};

TEST_F(FRandomPlay, IsNeitherLostNorChangedBySavesAndStreaming)
{
	const FRounds Rounds(1);
	for (int32 Round = Rounds.First; Round < Rounds.End && !HasFailure(); ++Round)
	{
		SCOPED_TRACE(Round);
		Play(TEXT("/Tests/Maps/SaveWorld"), Round + 1, 150);
		Play(TEXT("/Tests/Maps/SaveWorldCells"), Round + 1, 150);
	}
}
