/*
 * Tests a recorder of train scheduler states, first alone and then in a running railroad. The
 * first test commits lines by hand and compares what reaches the log, at once and on a dump. The
 * second drives two trains towards each other on a single line until the scheduler reports a
 * deadlock, then looks for both trains in the log and on the debug display. Log captures are
 * limited to one category, and each has to be opened before the call whose lines it should hold.
 */
#include "Buildings.h"
#include "Containers/StringConv.h"
#include "Debug/BlackBoxRecorder.h"
#include "DisplayDebugHelpers.h"
#include "Engine/Canvas.h"
#include "GameFramework/PlayerController.h"
#include "Misc/StringOutputDevice.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRTrainScheduler.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "RailroadDrawing.h"
#include "ServerConsoleController.h"
#include "Stations.h"
#include "Trains.h"

namespace
{
	const FName BlackBoxCategory(TEXT("LogBlackBox"));

	TArray<FString> GetTexts(const FLogLines& Log)
	{
		TArray<FString> Texts;
		for (const FLogLines::FLine& Line : Log.Get())
			Texts.Add(Line.Text);
		return Texts;
	}

	struct FBlackBox : FBuildingFixture
	{
		FTestWorld& World = Open();

		/** Sends a train to a station and lets it drive there. */
		static AKRTrain* Send(const TCHAR* Name, AKRBuildableRailroadTrack* From, float Forward, AKRBuildableRailroadTrack* To)
		{
			AKRTrain* const Train = PlaceTrain(From, From->GetLength() / 2.f, TEXT("D"), Forward);
			Train->SetTrainName(FText::FromString(Name));
			FTimeTableStop Stop;
			Stop.Station = PlaceStation(To)->GetStationIdentifier();
			Train->NewTimeTable()->SetStops({ Stop });
			Train->SetSelfDrivingEnabled(true);
			return Train;
		}

		void Type(const TCHAR* Command)
		{
			FStringOutputDevice Output;
			EXPECT_TRUE(World->SpawnActor<AServerConsoleController>()->ProcessConsoleExec(Command, Output, nullptr));
		}
	};

	TEST(BlackBoxRecorder, KeepsTheLastChangesAndLogsThemInOrder)
	{
		FBlackBoxRecorder Recorder;
		Recorder.Start(2);
		{
			const FLogLines Log(BlackBoxCategory);
			// The second "one" equals the commit before it and gets no number. So the five
			// commits, with the empty one below, are counted as four: one, two, three and empty.
			for (const TCHAR* const Line : { TEXT("one"), TEXT("one"), TEXT("two"), TEXT("three") })
				Recorder.Commit({ Line });
			Recorder.Commit({});
			EXPECT_EQ(GetTexts(Log),
				(TArray<FString>{ TEXT("Black Box Commit [1]"), TEXT("Black Box Commit [2]"), TEXT("Black Box Commit [3]"), TEXT("Black Box Commit [4]") }));
		}
		const FLogLines Log(BlackBoxCategory);
		// Start(2) keeps two commits, so only [3] and [4] come out, the older one first. The empty
		// commit still writes its start and end lines, with nothing between them.
		Recorder.Dump();
		EXPECT_EQ(GetTexts(Log),
			(TArray<FString>{ TEXT("=========== Black Box Commit Start [3] ==============="), TEXT("three"),
				TEXT("=========== Black Box Commit End [3] ==============="), TEXT("=========== Black Box Commit Start [4] ==============="),
				TEXT("=========== Black Box Commit End [4] ===============") }));
	}

	TEST_F(FBlackBox, NamesTwoTrainsThatWaitForEachOther)
	{
		// Each train needs the block in the middle, and behind it the one that the other train stands on.
		const FRailroadDrawing Drawing(World, { "+=:-}-{-:-+" });
		// The drawing gives the joints at columns 4 and 6 a signal for one direction each. These
		// two add the other direction, so the block at column 5 is guarded against trains from
		// both sides.
		PlaceSignal(Drawing.FindEnd(0, 4, false));
		PlaceSignal(Drawing.FindEnd(0, 6, true));
		PowerTracks(Drawing.GetTrack(0, 3));
		Tick();
		Type(TEXT("EnableTrainSchedulerBlackBox 10"));
		const FLogLines Log(BlackBoxCategory);
		Send(TEXT("Eager"), Drawing.GetTrack(0, 3), 1.f, Drawing.GetTrack(0, 9));
		Send(TEXT("Stubborn"), Drawing.GetTrack(0, 7), -1.f, Drawing.GetTrack(0, 1));
		Advance(60.0);
		const FString Lines = FString::Join(GetTexts(Log), TEXT("\n"));
		// The order in which the report names the two trains is left open.
		EXPECT_TRUE(Lines.Contains(TEXT("[DEADLOCK] Deadlock detected between Eager and Stubborn."))
			|| Lines.Contains(TEXT("[DEADLOCK] Deadlock detected between Stubborn and Eager.")))
			<< TCHAR_TO_UTF8(*Lines);

		UCanvas* const Canvas = NewObject<UCanvas>();
		float LineHeight = 12.f, Y = 0.f;
		AKRRailroadSubsystem::Get(World.Get())->GetTrainScheduler()->DisplayDebug(Canvas, FDebugDisplayInfo({ TEXT("TrainScheduler") }, {}), LineHeight, Y);
		const FString Shown = FString::Join(Canvas->DisplayDebugManager.GetDrawnStrings(), TEXT("\n"));
		for (const TCHAR* const Part : { TEXT("Scheduled Trains: 2"), TEXT("Train: Eager, Dependency Level: 2, RN: 1, Potential Deadlock: Yes"),
				 TEXT("P: Pending, Segments: 1, Dependencies: [T] 0 {} [R] 0 {}"), TEXT("E: Pending, Segments: 0, Dependencies: [T] 1 {Stubborn} [R] 0 {}") })
			EXPECT_TRUE(Shown.Contains(Part)) << TCHAR_TO_UTF8(Part) << "\n" << TCHAR_TO_UTF8(*Shown);

		// The recording has ended with the report.
		const FLogLines Later(BlackBoxCategory);
		// The capture is already open here, so a second dump caused by this command would be
		// noticed.
		Type(TEXT("DisableTrainSchedulerBlackBox false"));
		Advance(1.0);
		EXPECT_EQ(GetTexts(Later), TArray<FString>());
	}
}
