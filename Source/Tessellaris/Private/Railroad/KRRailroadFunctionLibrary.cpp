/*
 * Draws track positions, stretches of track and whole paths as debug lines in the world. All track
 * drawing ends up in the striped function: a plain stretch passes the same colour twice, and a
 * path passes each of its tracks in full length. Curves come out as short straight pieces.
 */
#include "Railroad/KRRailroadFunctionLibrary.h"

#include "Buildables/KRBuildableRailroadTrack.h"
#include "DrawDebugHelpers.h"
#include "Railroad/KRRailroadPath.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadFunctionLibrary )

void UKRRailroadFunctionLibrary::DrawDebugTrackPosition( const FRailroadTrackPosition& position, FColor color, bool isPersistentLines )
{
	// The track supplies the world to draw in, so a position without one draws nothing.
	if( const AKRBuildableRailroadTrack* const Track = position.GetTrack() )
	{
		constexpr double ArrowLength = 300.0;
		FVector Location, Direction;
		position.GetWorldLocationAndDirection( Location, Direction );
		DrawDebugDirectionalArrow( Track->GetWorld(), Location, Location + Direction * ArrowLength, 100.f, color, isPersistentLines );
	}
}

void UKRRailroadFunctionLibrary::DrawDebugTrack(
	const AKRBuildableRailroadTrack* track, float startOffset, float endOffset, FColor color, float thickness, bool isPersistentLines )
{
	DrawDebugTrackStriped( track, startOffset, endOffset, color, color, thickness, isPersistentLines );
}

void UKRRailroadFunctionLibrary::DrawDebugTrackStriped(
	const AKRBuildableRailroadTrack* track, float startOffset, float endOffset, FColor firstColor, FColor secondColor, float thickness, bool isPersistentLines )
{
	constexpr float StripeLength = 200.f;
	bool IsFirst = true;
	// A stretch from 0 to 500 gives stripes at 0, 200 and 400, and the last one asks for its end
	// at 600. A stripe whose two ends fall on the same point is left out.
	for( float Offset = startOffset; Offset < endOffset; Offset += StripeLength )
	{
		FVector Start, End, Direction;
		track->GetWorldLocationAndDirectionAtDistance( Offset, Start, Direction );
		track->GetWorldLocationAndDirectionAtDistance( Offset + StripeLength, End, Direction );
		if( FVector::DistSquared( Start, End ) > UE_KINDA_SMALL_NUMBER )
		{
			// With a lifetime of -1 a line that is not persistent is gone after a frame, so the
			// caller has to draw it again each time.
			DrawDebugLine( track->GetWorld(), Start, End, IsFirst ? firstColor : secondColor, isPersistentLines, -1.f, 0, thickness );
		}
		IsFirst = !IsFirst;
	}
}

void UKRRailroadFunctionLibrary::DrawDebugRailroadPath(
	const TSharedPtr<FRailroadPath>& path, FColor firstColor, FColor secondColor, float thickness, bool isPersistentLines )
{
	// A null path is treated as one without points.
	for( const FRailroadPathPoint& Point : path ? path->PathPoints : TArray<FRailroadPathPoint>() )
	{
		const UKRRailroadTrackConnectionComponent* const Connection = Point.TrackConnection.Get();
		// Connections are held weakly, so points whose connection or track is gone are skipped.
		if( const AKRBuildableRailroadTrack* const Track = Connection ? Connection->GetTrack() : nullptr )
		{
			DrawDebugTrackStriped( Track, 0.f, Track->GetLength(), firstColor, secondColor, thickness, isPersistentLines );
		}
	}
}
