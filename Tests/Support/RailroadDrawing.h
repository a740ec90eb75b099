#pragma once

#include "Buildables/KRBuildableRailroadSignal.h"
#include "Tracks.h"

/**
 * A small railroad, laid from a drawing. North is up and east is right; the joints stand in every second row and column, with one track between two of them.
 *
 *     +->-+-+
 *    (   \   )
 *     +-+-+-+
 *
 *   - \ / X      tracks. The two of an X cross without a joint; all others meet at their joints, and form switches there.
 *   =            a track like -, but its spline runs west. Stations serve only the trains that run along the spline.
 *   ( )          a track that turns back to the next row
 *   +            a joint without a signal
 *   > < :        a joint with a block signal for trains that go east, for those that go west, or with both
 *   } { ;        the same with path signals
 */
class FRailroadDrawing
{
public:
	/** Each column of joints can have a height of its own, above the origin. */
	FRailroadDrawing(UWorld* InWorld, const TArray<FString>& InRows, const FVector& InOrigin = FVector::ZeroVector, const TArray<double>& InHeights = {});

	/** Returns the track that is drawn at a place. */
	AKRBuildableRailroadTrack* GetTrack(int32 Row, int32 Column) const { return Tracks.FindRef({ Row, Column }); }
	/** Returns the end at a joint through which trains that go east, or west, leave their track. */
	UKRRailroadTrackConnectionComponent* FindEnd(int32 Row, int32 Column, bool bEastbound) const;
	AKRBuildableRailroadSignal* GetSignal(int32 Row, int32 Column, bool bEastbound = true) const;
	FVector GetLocation(int32 Row, int32 Column) const;

	/** Looks for the same tracks in another world, which was opened from a save of this one. */
	FRailroadDrawing FindIn(UWorld* OtherWorld) const;

	/**
	 * Draws the tracks as the letters of their blocks, the first of which is a, or as a dot. The signals of a joint become S if they show stop, and C if
	 * they show clear. If only one of two shows clear, the joint becomes E or W.
	 */
	TArray<FString> DrawBlocks() const;

private:
	void LayTrackAt(int32 Row, int32 Column);
	void PlaceSignalsAt(int32 Row, int32 Column);

	UWorld* World;
	TArray<FString> Rows;
	FVector Origin;
	TArray<double> Heights;
	TMap<FIntPoint, AKRBuildableRailroadTrack*> Tracks;
	TMap<FIntPoint, FName> Names;
};
