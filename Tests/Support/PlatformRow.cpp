/*
 * Builds a row of train platforms from a drawing, walking backwards from the end of the row,
 * against the direction of travel. Each letter yields a track, then a platform on it, which is
 * joined to the one before. The locations noted on the way let FindIn recognise the same row in
 * another world.
 */
#include "PlatformRow.h"

#include "Railroad/KRTrainPlatformConnection.h"

namespace
{
	const TCHAR* GetPlatformPackage(TCHAR Letter)
	{
		switch (Letter)
		{
		case TEXT('S'): return TEXT("Railroad/Build_Halt");
		case TEXT('Q'): return TEXT("Railroad/Build_Quay");
		case TEXT('O'): return TEXT("Railroad/Build_Spout");
		default: return TEXT("Railroad/Build_Gangway");
		}
	}

	/** Joins the connections of two platforms that lie at the same place. */
	void JoinPlatforms(const AKRBuildableTrainPlatform& First, const AKRBuildableTrainPlatform& Second)
	{
		for (UKRTrainPlatformConnection* const Own : First.GetPlatformConnections())
		{
			for (UKRTrainPlatformConnection* const Other : Second.GetPlatformConnections())
			{
				// Only connections that meet within one unit are joined, so the far ends of both
				// platforms stay free.
				if (Own->GetComponentLocation().Equals(Other->GetComponentLocation(), 1.0))
				{
					Own->AttachToConnection(Other);
					Other->AttachToConnection(Own);
				}
			}
		}
	}
}

FPlatformRow PlaceRow(UWorld* World, const FVector& End, const FVector& Direction, const FString& Drawing)
{
	FPlatformRow Row;
	Row.Entry = End;
	const AKRBuildableTrainPlatform* Previous = nullptr;
	for (const TCHAR Letter : Drawing)
	{
		UClass* const Class = LoadContentClass(GetPlatformPackage(FChar::ToUpper(Letter)));
		const bool bTurned = FChar::IsLower(Letter);
		const FVector Exit = Row.Entry;
		// Direction must have length one, as it is scaled by the length of the piece. With the end
		// at 0 along X, "SQ" puts the station from -1600 to 0, centred at -800, and the platform
		// from -3000 to -1600, centred at -2300.
		Row.Entry = Exit - Direction * (FChar::ToUpper(Letter) == TEXT('S') ? 1600.0 : 1400.0);
		// A turned piece has its track laid backwards too, so track and platform still point the
		// same way.
		AKRBuildableRailroadTrack* const Track = bTurned ? LayTrack(World, Exit, Row.Entry) : LayTrack(World, Row.Entry, Exit);
		const FTransform Place((bTurned ? -Direction : Direction).Rotation(), (Row.Entry + Exit) / 2.0);
		auto* const Platform = SpawnBuilding<AKRBuildableTrainPlatform>(World, Class, Place,
			[&](AKRBuildableTrainPlatform& Unfinished)
			{
				Unfinished.AssignRailroadTrack(Track);
				Unfinished.SetOrientationReversed(bTurned);
			});
		if (Previous)
		{
			JoinPlatforms(*Previous, *Platform);
			Row.Platforms.Add(Platform);
		}
		else
		{
			// The drawing has to start with S or s, or this cast fails.
			Row.Station = CastChecked<AKRBuildableRailroadStation>(Platform);
		}
		Row.Places.Add(Platform->GetActorLocation());
		Previous = Platform;
	}
	return Row;
}

FPlatformRow FPlatformRow::FindIn(UWorld* OtherWorld) const
{
	// The copy brings the entry, the places and the right number of platforms; the pointers are
	// then all replaced. Places[0] is the station, so platform 0 is at Places[1].
	FPlatformRow Found = *this;
	Found.Station = FindBuildingAt<AKRBuildableRailroadStation>(OtherWorld, Places[0]);
	for (int32 Index = 0; Index < Platforms.Num(); ++Index)
	{
		Found.Platforms[Index] = FindBuildingAt<AKRBuildableTrainPlatform>(OtherWorld, Places[Index + 1]);
	}
	return Found;
}
