/*
 * Turns a line of corners into spline pieces with rounded turns. PlanRoundedRoute walks the
 * corners, lays a straight up to where each turn begins, adds the arc, and takes the arc's end as
 * the next start. The helpers split straights and arcs by the maximum piece length.
 */
#include "RoundedRoute.h"

namespace
{
	FRoutePiece MakePiece( const FVector& start, const FVector& end, const FVector& startTangent, const FVector& endTangent )
	{
		return { start, { FSplinePointData( FVector::ZeroVector, startTangent ), FSplinePointData( end - start, endTangent ) } };
	}

	void AddStraight( TArray<FRoutePiece>& pieces, const FVector& start, const FVector& end, double maxPieceLength )
	{
		constexpr double MinLength = 1.0;
		const double Length = FVector::Dist( start, end );
		// A gap below one unit gives no piece. A length of 12000 with a maximum of 5000 gives 3
		// pieces of 4000.
		const int32 Num = Length < MinLength ? 0 : FMath::CeilToInt32( Length / maxPieceLength );
		for( int32 Index = 0; Index < Num; ++Index )
		{
			const FVector Step = ( end - start ) / Num;
			pieces.Add( MakePiece( start + Step * Index, start + Step * ( Index + 1 ), Step, Step ) );
		}
	}

	/** Adds the arc that turns from one direction into the other. */
	void AddArc( TArray<FRoutePiece>& pieces, const FVector& start, const FVector& from, const FVector& to, double radius, double maxPieceLength )
	{
		const double Angle = FMath::Acos( from | to );
		// Takes the larger of the count by length and the count by right angles. The small
		// subtraction keeps an exact right angle at one piece instead of two, while 120 degrees
		// give at least two.
		const int32 Num = FMath::CeilToInt32( FMath::Max( Angle * radius / maxPieceLength, Angle / UE_DOUBLE_HALF_PI - UE_DOUBLE_KINDA_SMALL_NUMBER ) );
		const double Step = Angle / Num;
		const double TangentLength = 4.0 * FMath::Tan( Step / 4.0 ) * radius; // of the cubic curve that follows the arc
		// Unit vector at right angles to the first direction, on the side of the turn. The
		// division needs an angle that is neither zero nor a half turn.
		const FVector Inwards = ( to - from * FMath::Cos( Angle ) ) / FMath::Sin( Angle );
		const auto LocationAt = [ & ]( double angle ) { return start + ( from * FMath::Sin( angle ) + Inwards * ( 1.0 - FMath::Cos( angle ) ) ) * radius; };
		const auto TangentAt = [ & ]( double angle ) { return ( from * FMath::Cos( angle ) + Inwards * FMath::Sin( angle ) ) * TangentLength; };
		for( int32 Index = 0; Index < Num; ++Index )
		{
			const double Start = Step * Index;
			const double End = Start + Step;
			pieces.Add( MakePiece( LocationAt( Start ), LocationAt( End ), TangentAt( Start ), TangentAt( End ) ) );
		}
	}
}

TArray<FRoutePiece> PlanRoundedRoute( const TArray<FVector>& corners, double radius, double maxPieceLength )
{
	constexpr double StraightCosine = 0.9999;
	TArray<FRoutePiece> Pieces;
	FVector Start = corners[ 0 ];
	for( int32 Index = 1; Index < corners.Num(); ++Index )
	{
		const FVector Corner = corners[ Index ];
		const FVector From = ( Corner - corners[ Index - 1 ] ).GetSafeNormal();
		// The last corner has no next one, so it counts as straight and the route ends on it.
		const FVector To = Index + 1 < corners.Num() ? ( corners[ Index + 1 ] - Corner ).GetSafeNormal() : From;
		if( ( From | To ) > StraightCosine )
		{
			AddStraight( Pieces, Start, Corner, maxPieceLength );
			Start = Corner;
			continue;
		}
		// Distance from the corner at which the arc touches both lines. For a right angle the
		// tangent is 1, so a radius of 1000 cuts 1000 off each side. The line between two turns
		// needs room for both cuts.
		const double CutOff = radius * FMath::Tan( FMath::Acos( From | To ) / 2.0 );
		AddStraight( Pieces, Start, Corner - From * CutOff, maxPieceLength );
		AddArc( Pieces, Corner - From * CutOff, From, To, radius, maxPieceLength );
		Start = Corner + To * CutOff;
	}
	return Pieces;
}
