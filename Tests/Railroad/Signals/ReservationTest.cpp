/*
 * Tests how trains reserve blocks, by calling the blocks directly instead of letting trains drive.
 * A reservation is created for a train and an entry signal, and counts against others only once it
 * is approved; the signals then show who may enter. The first test covers a plain block, which is
 * given to one train as a whole, and the second a path block, where reservations are compared by
 * the tracks they use.
 */
#include "Buildings.h"
#include "Railroad/KRRailroadPath.h"
#include "RailroadDrawing.h"
#include "Trains.h"

namespace
{
	using enum ERailroadSignalAspect;
	using FReservation = TSharedPtr<FKRRailroadBlockReservation>;

	struct FReservations : FBuildingFixture
	{
		static AKRTrain* PlaceEngine(const FRailroadDrawing& Drawing, int32 Row, int32 Column)
		{
			return PlaceTrain(Drawing.GetTrack(Row, Column), 3000.f, TEXT("D"));
		}

		/** Makes a path over tracks that all run east. */
		static TSharedPtr<FRailroadPath> MakePath(const FRailroadDrawing& Drawing, const TArray<FIntPoint>& Places)
		{
			const TSharedPtr<FRailroadPath> Path = MakeShared<FRailroadPath>();
			// On a track that runs east, connection 1 is the eastern end, so each point lies where
			// the train leaves that track.
			for (const FIntPoint& Place : Places)
				Path->PathPoints.Add({ Drawing.GetTrack(Place.X, Place.Y)->GetConnection(1), 0.f });
			return Path;
		}
	};

	TEST_F(FReservations, APlainBlockShowsClearOnlyToTheTrainThatWasFirst)
	{
		FTestWorld& World = Open();
		const FRailroadDrawing Drawing(World, { "+->-+-:-+", "   /", "+->" });
		Tick();
		AKRBuildableRailroadSignal* const North = Drawing.GetSignal(0, 2);
		AKRBuildableRailroadSignal* const South = Drawing.GetSignal(2, 2);
		TSharedPtr<FKRRailroadSignalBlock> Block = North->GetObservedBlock().Pin();
		ASSERT_EQ(Block, South->GetObservedBlock().Pin());
		const auto ExpectAspects = [&](ERailroadSignalAspect NorthAspect, ERailroadSignalAspect SouthAspect)
		{
			EXPECT_EQ(North->GetAspect(), NorthAspect);
			EXPECT_EQ(South->GetAspect(), SouthAspect);
		};

		// The order of approval decides, not that of creation. South is approved first and keeps
		// clear, although North's reservation is older; North gets its turn when South cancels.
		const FReservation NorthFirst = Block->CreateExclusiveReservation(PlaceEngine(Drawing, 0, 1), North, 0);
		const FReservation SouthSecond = Block->CreateExclusiveReservation(PlaceEngine(Drawing, 2, 1), South, 0);
		ExpectAspects(RSA_Clear, RSA_Clear);
		SouthSecond->Approve();
		NorthFirst->Approve();
		ExpectAspects(RSA_Stop, RSA_Clear);
		SouthSecond->Cancel();
		ExpectAspects(RSA_Clear, RSA_Stop);
		// A train inside sets both signals to stop, even the one whose reservation is approved.
		AKRTrain* const Inside = PlaceEngine(Drawing, 0, 5);
		ExpectAspects(RSA_Stop, RSA_Stop);
		EXPECT_TRUE(Block->IsOccupiedBy(Inside));

		// A rebuild forgets the reservations, but not who is inside.
		Block.Reset();
		// The pointer above is dropped first, because it would keep the old block alive through
		// the rebuild. The reservation now outlives its block, so the Cancel below leaves its
		// status as it was.
		AKRRailroadSubsystem::Get(World.Get())->Debug_MarkAllGraphsAsChanged();
		Tick();
		NorthFirst->Cancel();
		EXPECT_EQ(NorthFirst->Status, ERailroadBlockReservationStatus::RBRS_Approved);
		ExpectAspects(RSA_Stop, RSA_Stop);
		Inside->GetFirstVehicle()->Destroy();
		Tick();
		// North's approval has not been carried over to the new block, so once the train is gone
		// both signals are clear again.
		ExpectAspects(RSA_Clear, RSA_Clear);
	}

	TEST_F(FReservations, APathBlockLetsInAllTrainsWhoseTracksNeitherMeetNorCross)
	{
		FTestWorld& World = Open();
		const FRailroadDrawing Drawing(World, { "+-}-+-+-;-+", "     \\", "+-}-+-+-;-+" });
		Tick();
		AKRBuildableRailroadSignal* const North = Drawing.GetSignal(0, 2);
		AKRBuildableRailroadSignal* const South = Drawing.GetSignal(2, 2);
		const TSharedPtr<FKRRailroadSignalBlock> Block = North->GetObservedBlock().Pin();
		AKRTrain* const NorthTrain = PlaceEngine(Drawing, 0, 1);
		AKRTrain* const SouthTrain = PlaceEngine(Drawing, 2, 1);
		const FReservation Straight = Block->CreatePathReservation(
			NorthTrain, North, 0, MakePath(Drawing, { { 0, 1 }, { 0, 3 }, { 0, 5 }, { 0, 7 }, { 0, 9 } }));
		const FReservation Crossing = Block->CreatePathReservation(
			NorthTrain, North, 0, MakePath(Drawing, { { 0, 1 }, { 0, 3 }, { 1, 5 }, { 2, 7 }, { 2, 9 } }));
		const TSharedPtr<FRailroadPath> SouthPath = MakePath(Drawing, { { 2, 1 }, { 2, 3 }, { 2, 5 }, { 2, 7 }, { 2, 9 } });
		const FReservation Parallel = Block->CreatePathReservation(SouthTrain, South, 0, SouthPath);
		// The path has five points, but only the tracks at columns 3, 5 and 7 lie in the block.
		// Its points 0 to 4 are at the joints 2, 4, 6, 8 and 10, so the exit signal at joint 8
		// belongs to point 3.
		EXPECT_EQ(Parallel->TrackList.Num(), 3);
		EXPECT_EQ(Parallel->ExitSegment, 3);
		EXPECT_EQ(Parallel->ExitSignal, Drawing.GetSignal(2, 8));

		EXPECT_FALSE(FKRRailroadSignalBlock::AreReservationsOverlapping(*Straight, *Parallel));
		// Straight and Crossing share the track at row 0, column 3; Crossing and Parallel share
		// the one at row 2, column 7.
		EXPECT_TRUE(FKRRailroadSignalBlock::AreReservationsOverlapping(*Straight, *Crossing));
		EXPECT_TRUE(FKRRailroadSignalBlock::AreReservationsOverlapping(*Parallel, *Crossing));
		Straight->Approve();
		EXPECT_FALSE(Block->HasOverlappingApprovedReservations(*Parallel));
		EXPECT_TRUE(Block->HasOverlappingApprovedReservations(*Crossing));
		Parallel->Approve();
		EXPECT_EQ(North->GetAspect(), RSA_Clear);
		EXPECT_EQ(South->GetAspect(), RSA_Clear);

		// A path that ends inside the block, and one that never comes there, cannot be reserved.
		SouthPath->PathPoints.SetNum(3);
		// Three points reach only joint 6, short of the exit at 8. One point ends at joint 2,
		// before the block begins.
		EXPECT_FALSE(Block->CreatePathReservation(SouthTrain, South, 0, SouthPath));
		SouthPath->PathPoints.SetNum(1);
		EXPECT_FALSE(Block->CreatePathReservationFromInside(SouthTrain, 0, SouthPath));

		// A train that stands inside is in the way of those that need its track or one that crosses it, and of those that need the whole block.
		PlaceEngine(Drawing, 0, 5);
		// Crossing does not use the track of this train, but branches off at the joint where that
		// track begins. Parallel stays in row 2 and does not touch it.
		EXPECT_TRUE(Block->HasOverlappingTrains(*Crossing));
		EXPECT_FALSE(Block->HasOverlappingTrains(*Parallel));
		EXPECT_TRUE(Block->HasOverlappingTrains(*Block->CreateExclusiveReservation(SouthTrain, South, 0)));
	}
}
