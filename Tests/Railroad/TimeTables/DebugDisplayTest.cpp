/*
 * Checks the text and the shapes that the railroad subsystem shows for debugging. One train on a
 * line of three tracks is displayed on the server and on a client, and the fixture turns the drawn
 * strings into one text that can be searched.
 */
#include "DisplayDebugHelpers.h"
#include "DrawDebugHelpers.h"
#include "Engine/Canvas.h"
#include "Stations.h"

namespace
{
	class RailroadDebugging : public FBuildingFixture
	{
	public:
		/** Returns the lines that a world shows for a category. */
		static FString Show(UWorld* Shown, const TCHAR* Category)
		{
			UCanvas* const Canvas = NewObject<UCanvas>();
			float LineHeight = 10.f, Y = 0.f;
			AKRRailroadSubsystem::Get(Shown)->DisplayDebug(Canvas, FDebugDisplayInfo({ Category }, {}), LineHeight, Y);
			return FString::Join(Canvas->DisplayDebugManager.GetDrawnStrings(), TEXT("\n"));
		}

		FTestWorld& World = Open();
	};
}

TEST_F(RailroadDebugging, TheDisplayTellsHowATrainDrivesAndWhereItIsOnTheWay)
{
	const TArray<AKRBuildableRailroadTrack*> Line = LayLine(World, { FVector(0, 0, 0), FVector(6000, 0, 0), FVector(12000, 0, 0), FVector(18000, 0, 0) });
	PlaceSignal(Line[0]->GetConnection(1));
	PlaceSignal(Line[1]->GetConnection(1));
	AKRTrain* const Train = PlaceTrain(Line[0], 3000.f, TEXT("DH"));
	Train->SetTrainName(FText::FromString(TEXT("Express")));
	Schedule(Train, { PlaceStation(Line[2], TEXT("Finish")) });
	FTestWorld& Client = OpenClient(World);
	Advance(1.0);

	const FString Trains = Show(World, TEXT("Trains"));
	// The train has two vehicles and two path segments ahead, as it starts on the first of three
	// tracks.
	for (const TCHAR* const Text : { TEXT("Number of trains: 1"), TEXT("'Express'"), TEXT("Vehicles: 2, Length: 30 m"), TEXT("ATC Speed"),
			 TEXT("State: SDLS_FollowPath"), TEXT("Path Segment: 0 of 2"), TEXT("Sig: RSA_Dock"), TEXT("Catch Offset: -0.0 m"), TEXT("Master <---") })
	{
		EXPECT_TRUE(Trains.Contains(Text)) << testing::PrintToString(FString(Text)) << " is missing in\n" << testing::PrintToString(Trains);
	}
	EXPECT_TRUE(Show(Client, TEXT("Trains")).Contains(TEXT("'Express'")));
	EXPECT_FALSE(Show(Client, TEXT("Trains")).Contains(TEXT("ATC Speed")));
	// There is only train 0, so with index 1 the details disappear and the number of trains
	// remains.
	SetConsoleVariable(TEXT("Trains.DebuggedTrainIndex"), TEXT("1"));
	EXPECT_EQ(Show(World, TEXT("Trains")), TEXT("Number of trains: 1"));

	EXPECT_TRUE(Show(World, TEXT("Stations")).Contains(TEXT("Name: Finish, Track: 0")));
	// Each signal begins a block behind it. The first track lies before both and belongs to none.
	EXPECT_TRUE(Show(World, TEXT("Tracks")).Contains(TEXT("Tracks: 3\nSignal Blocks: 2")));

	// The train occupies no block, and reserves the one behind the first signal only when it cannot stop before it any more.
	TSet<FColor> Colors;
	// The handler refers to a local variable, so it must be removed before the test ends.
	const FDelegateHandle Handle = FDebugDrawing::OnDrawn.AddLambda([&Colors](const FDebugDrawing& Drawing) { Colors.Add(Drawing.Color); });
	Show(World, TEXT("TrainReservations"));
	EXPECT_TRUE(Colors.IsEmpty());
	// Puts the engine in the middle of the second track, inside the first block.
	Train->GetFirstVehicle()->SetTrackPosition({ Line[1], 3000.f, 1.f });
	Show(World, TEXT("TrainReservations"));
	EXPECT_TRUE(Colors.Contains(FColor::Red));
	FDebugDrawing::OnDrawn.Remove(Handle);
}
