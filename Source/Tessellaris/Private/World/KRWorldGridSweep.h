#pragma once

#include "CollisionShape.h"
#include "Engine/EngineTypes.h"
#include "Engine/HitResult.h"
#include "World/KRWorldGridSettings.h"

/** The sweep that measures a cell of the world grid: a flat box of the cell's size, lowered from high above. */
struct FWorldGridSweep
{
	static constexpr ECollisionChannel Channel = ECC_GameTraceChannel9;
	static constexpr double Height = 100000.0;

	FWorldGridSweep( const FVector& cellCentre, const FVector2D& cellSize )
		: Start( cellCentre.X, cellCentre.Y, Height )
		, End( cellCentre.X, cellCentre.Y, -Height )
		, Shape( FCollisionShape::MakeBox( FVector( cellSize * 0.5, 0.5 ) ) )
	{}

	static FVector GetCellCentre( int32 cellIndex, int32 numDivisions, const FVector2D& gridMin, const FVector2D& cellSize )
	{
		return FVector( gridMin + cellSize * FVector2D( cellIndex % numDivisions, cellIndex / numDivisions ) + cellSize * 0.5, 0.0 );
	}

	static float GetElevationStep() { return GetDefault<UKRWorldGridSettings>()->mElevationStepSize; }

	/** Returns the height of the hit, rounded to the nearest elevation step, plus one step. */
	static float GetElevation( const FHitResult& hit )
	{
		const float Step = GetElevationStep();
		return Step > 0.f ? FMath::FloorToFloat( static_cast<float>( hit.ImpactPoint.Z + Step ) / Step + 0.5f ) * Step
						  : static_cast<float>( hit.ImpactPoint.Z );
	}

	FVector Start;
	FVector End;
	FCollisionShape Shape;
};
