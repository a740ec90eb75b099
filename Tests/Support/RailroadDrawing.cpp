/*
 * Turns rows of characters into tracks and signals, and draws the state of the railroad back into
 * the same rows. Laying and searching both turn a row and column into a place through GetLocation.
 * Signals are not remembered: FindEnd searches the subsystem's tracks by place and direction, and
 * GetSignal asks the end that it finds. Tracks and Names share their keys, with the row as X and
 * the column as Y, so FindIn can swap worlds and DrawBlocks can write each letter where its track
 * was drawn.
 */
#include "RailroadDrawing.h"

#include "Buildings.h"

FRailroadDrawing::FRailroadDrawing(UWorld* InWorld, const TArray<FString>& InRows, const FVector& InOrigin, const TArray<double>& InHeights)
	: World(InWorld)
	, Rows(InRows)
	, Origin(InOrigin)
	, Heights(InHeights)
{
	for (int32 Row = 0; Row < Rows.Num(); ++Row)
	{
		for (int32 Column = 0; Column < Rows[Row].Len(); ++Column)
			LayTrackAt(Row, Column);
	}
	// Signals attach to the ends of tracks, so all tracks must lie before the first signal is
	// placed.
	for (int32 Row = 0; Row < Rows.Num(); Row += 2)
	{
		for (int32 Column = 0; Column < Rows[Row].Len(); ++Column)
			PlaceSignalsAt(Row, Column);
	}
}

FVector FRailroadDrawing::GetLocation(int32 Row, int32 Column) const
{
	constexpr double HalfTrackLength = 3000.0;
	constexpr double HalfRowDistance = 1000.0;
	// Joints stand in the even columns, so column 4 uses Heights[2]. A column without an entry
	// lies at the height of the origin.
	const double Height = Heights.IsValidIndex(Column / 2) ? Heights[Column / 2] : 0.0;
	return Origin + FVector(HalfTrackLength * Column, HalfRowDistance * Row, Height);
}

void FRailroadDrawing::LayTrackAt(int32 Row, int32 Column)
{
	const FVector East = FVector::ForwardVector;
	const auto LayDiagonal = [&](int32 FromRow, int32 ToRow)
	{ return LayCurve(World, GetLocation(FromRow, Column - 1), East, GetLocation(ToRow, Column + 1), East); };
	AKRBuildableRailroadTrack* Track = nullptr;
	switch (Rows[Row][Column])
	{
	case TEXT('-'): Track = LayTrack(World, GetLocation(Row, Column - 1), GetLocation(Row, Column + 1)); break;
	case TEXT('='): Track = LayTrack(World, GetLocation(Row, Column + 1), GetLocation(Row, Column - 1)); break;
	// The rising track of the cross is laid but not recorded. The case then falls through, so
	// GetTrack and DrawBlocks know an X by its falling track.
	case TEXT('X'): LayDiagonal(Row + 1, Row - 1); [[fallthrough]];
	case TEXT('\\'): Track = LayDiagonal(Row - 1, Row + 1); break;
	case TEXT('/'): Track = LayDiagonal(Row + 1, Row - 1); break;
	case TEXT(')'): Track = LayCurve(World, GetLocation(Row - 1, Column - 1), East, GetLocation(Row + 1, Column - 1), -East); break;
	case TEXT('('): Track = LayCurve(World, GetLocation(Row - 1, Column + 1), -East, GetLocation(Row + 1, Column + 1), East); break;
	default: return;
	}
	Tracks.Add({ Row, Column }, Track);
	Names.Add({ Row, Column }, Track->GetFName());
}

UKRRailroadTrackConnectionComponent* FRailroadDrawing::FindEnd(int32 Row, int32 Column, bool bEastbound) const
{
	for (const TWeakObjectPtr<AKRBuildableRailroadTrack>& Track : AKRRailroadSubsystem::Get(World)->GetTracks())
	{
		for (const int32 Index : { 0, 1 })
		{
			UKRRailroadTrackConnectionComponent* const End = Track->GetConnection(Index);
			// Ends that meet at a joint share its location and differ in the direction that they
			// face. At a switch several can match, and the first in the subsystem's order is
			// returned.
			if (End->GetComponentLocation().Equals(GetLocation(Row, Column), 1.0) && (End->GetForwardVector().X > 0.0) == bEastbound)
				return End;
		}
	}
	return nullptr;
}

AKRBuildableRailroadSignal* FRailroadDrawing::GetSignal(int32 Row, int32 Column, bool bEastbound) const
{
	const UKRRailroadTrackConnectionComponent* const End = FindEnd(Row, Column, bEastbound);
	return End ? End->GetFacingSignal() : nullptr;
}

void FRailroadDrawing::PlaceSignalsAt(int32 Row, int32 Column)
{
	const TCHAR Joint = Rows[Row][Column];
	const auto Place = [&](bool bEastbound, const TCHAR* Package) { PlaceSignal(FindEnd(Row, Column, bEastbound), Package); };
	const bool bPathSignal = FString(TEXT("}{;")).Contains(FString::Chr(Joint));
	const TCHAR* const Package = bPathSignal ? TEXT("Railroad/Build_RouteLamp") : TEXT("Railroad/Build_GuardLamp");
	if (FString(TEXT(">:};")).Contains(FString::Chr(Joint)))
		Place(true, Package);
	if (FString(TEXT("<:{;")).Contains(FString::Chr(Joint)))
		Place(false, Package);
}

FRailroadDrawing FRailroadDrawing::FindIn(UWorld* OtherWorld) const
{
	FRailroadDrawing Found = *this;
	Found.World = OtherWorld;
	// The copy still points to the tracks of the old world. The lookup needs only their stored
	// names, and a track that it does not find becomes null.
	for (auto& [Place, Track] : Found.Tracks)
		Track = FindObject<AKRBuildableRailroadTrack>(OtherWorld->PersistentLevel, *Names[Place].ToString());
	return Found;
}

TArray<FString> FRailroadDrawing::DrawBlocks() const
{
	TArray<FString> Result = Rows;
	for (const auto& [Place, Track] : Tracks)
	{
		const TSharedPtr<FKRRailroadSignalBlock> Block = Track->GetSignalBlock().Pin();
		// Block 0 is drawn as a, block 2 as c.
		Result[Place.X][Place.Y] = Block ? TCHAR(TEXT('a') + Block->GetBlockID()) : TEXT('.');
	}
	for (int32 Row = 0; Row < Rows.Num(); Row += 2)
	{
		for (int32 Column = 0; Column < Rows[Row].Len(); ++Column)
		{
			const AKRBuildableRailroadSignal* const Eastbound = GetSignal(Row, Column, true);
			const AKRBuildableRailroadSignal* const Westbound = GetSignal(Row, Column, false);
			if (!Eastbound && !Westbound)
			{
				if (!Tracks.Contains({ Row, Column }) && Rows[Row][Column] != TEXT(' '))
					Result[Row][Column] = TEXT('+');
				continue;
			}
			// A missing signal counts as clear, so a lone one decides alone: an eastbound signal
			// at stop gives false and true, hence S. E and W need both signals.
			const bool bEastClear = !Eastbound || Eastbound->GetAspect() == ERailroadSignalAspect::RSA_Clear;
			const bool bWestClear = !Westbound || Westbound->GetAspect() == ERailroadSignalAspect::RSA_Clear;
			Result[Row][Column] = bEastClear && bWestClear ? TEXT('C') : TEXT('S');
			if (Eastbound && Westbound && bEastClear != bWestClear)
				Result[Row][Column] = bEastClear ? TEXT('E') : TEXT('W');
		}
	}
	return Result;
}
