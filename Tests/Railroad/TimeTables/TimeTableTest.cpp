/*
 * Checks how a time table keeps its current stop valid while its list of stops changes. Each case
 * sets a list and a current stop, makes one change and compares the text from Describe with the
 * expected one. The fixture maps letters to station identifiers, so a whole list fits in a short
 * string.
 */
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "WorldFixture.h"

namespace
{
	/** A time table whose stops are named by letters. */
	class TimeTable : public FWorldFixture
	{
	public:
		AKRTrainStationIdentifier* GetStation(TCHAR Letter)
		{
			// The station is spawned when its letter is first used, so a letter that occurs twice
			// stands for one and the same station.
			TObjectPtr<AKRTrainStationIdentifier>& Station = Stations.FindOrAdd(Letter);
			if (!Station)
			{
				Station = World->SpawnActor<AKRTrainStationIdentifier>();
				Station->SetStationName(FText::FromString(FString(1, &Letter)));
			}
			return Station;
		}
		TArray<FTimeTableStop> MakeStops(const FString& Letters)
		{
			TArray<FTimeTableStop> Stops;
			for (const TCHAR Letter : Letters)
			{
				Stops.AddDefaulted_GetRef().Station = GetStation(Letter);
			}
			return Stops;
		}
		/** Returns the stops and the current one, such as "ABC 1". */
		FString Describe() const
		{
			FString Text;
			for (int32 Index = 0; Index < Table->GetNumStops(); ++Index)
			{
				Text += Table->GetStop(Index).Station->GetStationName().ToString();
			}
			return FString::Printf(TEXT("%s %i"), *Text, Table->GetCurrentStop());
		}

		// Must be declared before Table, whose initializer spawns an actor in this world.
		FTestWorld& World = OpenWorld();
		AKRRailroadTimeTable* Table = World->SpawnActor<AKRRailroadTimeTable>();
		TMap<TCHAR, TObjectPtr<AKRTrainStationIdentifier>> Stations;
	};
}

TEST_F(TimeTable, KeepsTheRightStopWhileTheListChanges)
{
	const auto Demolish = [this](const TCHAR* Letters)
	{
		for (const TCHAR Letter : FString(Letters))
		{
			GetStation(Letter)->Destroy();
			// Forgets the destroyed station, so that a later case with this letter gets a new one.
			Stations.Remove(Letter);
		}
		Table->PurgeInvalidStops();
	};
	// RemoveStop leaves the index alone: ABC at 2 without A is BC at 2, past the end.
	// PurgeInvalidStops follows the stop instead: ABCD at 3 without A and C is BD at 1, still D.
	// If the current stop itself is purged, the next one left takes over, or the first if none
	// follows.
	const struct
	{
		const TCHAR* Stops;
		int32 Current;
		TFunction<void()> Change;
		const TCHAR* Result;
	} Cases[] = {
		{ TEXT("ABC"), 1, [&] { EXPECT_TRUE(Table->AddStop(1, MakeStops(TEXT("D"))[0])); }, TEXT("ADBC 1") },
		{ TEXT("ABC"), 2, [&] { EXPECT_TRUE(Table->AddStop(3, MakeStops(TEXT("D"))[0])); }, TEXT("ABCD 2") },
		{ TEXT("ABC"), 2, [&] { EXPECT_FALSE(Table->AddStop(4, MakeStops(TEXT("D"))[0]) || Table->AddStop(-1, FTimeTableStop())); }, TEXT("ABC 2") },
		{ TEXT("ABC"), 2, [&] { Table->RemoveStop(0); }, TEXT("BC 2") },
		{ TEXT("ABC"), 2, [&] { Table->RemoveStop(3); }, TEXT("ABC 2") },
		{ TEXT("ABC"), 2, [&] { Table->IncrementCurrentStop(); }, TEXT("ABC 0") },
		{ TEXT(""), 0, [&] { Table->IncrementCurrentStop(); }, TEXT(" 0") },
		{ TEXT("ABC"), 0, [&] { Table->SetCurrentStop(7); }, TEXT("ABC 2") },
		{ TEXT("ABC"), 1, [&] { Table->SetCurrentStop(-3); }, TEXT("ABC 0") },
		{ TEXT("ABC"), 2, [&] { Table->SetStops(MakeStops(TEXT("AB"))); }, TEXT("AB 1") },
		{ TEXT("ABC"), 2, [&] { Table->SetStops({}); }, TEXT(" 0") },
		{ TEXT("ABCD"), 3, [&] { Demolish(TEXT("AC")); }, TEXT("BD 1") },
		{ TEXT("ABCD"), 2, [&] { Demolish(TEXT("AC")); }, TEXT("BD 1") },
		{ TEXT("ABCD"), 0, [&] { Demolish(TEXT("AC")); }, TEXT("BD 0") },
		{ TEXT("ABC"), 2, [&] { Demolish(TEXT("C")); }, TEXT("AB 0") },
		{ TEXT("AB"), 1, [&] { Demolish(TEXT("AB")); }, TEXT(" 0") },
	};
	for (const auto& Case : Cases)
	{
		Table->SetStops(MakeStops(Case.Stops));
		// Has to come after SetStops, because the index is clamped to the list: 3 would become 1
		// while only two stops are there.
		Table->SetCurrentStop(Case.Current);
		const FString Before = Describe();
		Case.Change();
		EXPECT_EQ(Describe(), Case.Result) << "after " << testing::PrintToString(Before);
	}
}

TEST_F(TimeTable, HoldsAHundredStops)
{
	const FString Hundred = FString::ChrN(100, TEXT('A'));
	// A list of 101 is refused as a whole and not cut down to 100, so the table stays empty.
	EXPECT_FALSE(Table->SetStops(MakeStops(Hundred + TEXT("B"))));
	EXPECT_EQ(Table->GetNumStops(), 0);
	EXPECT_TRUE(Table->SetStops(MakeStops(Hundred)));
	EXPECT_FALSE(Table->AddStop(0, FTimeTableStop()));
	EXPECT_EQ(Table->GetNumStops(), 100);
}
