#include "Conveyors/KRConveyorLiftColumn.h"

#include "Buildables/KRBuildablePassthrough.h"

namespace
{
	float GetLiftHoleThickness( const AKRBuildablePassthrough* hole ) { return hole ? hole->GetSnappedBuildingThickness() : 0.f; }

	/** How many segments a column has, and where they lie. */
	struct FLiftColumnCut
	{
		explicit FLiftColumnCut( const FConveyorLiftColumn& column )
			: Column( column )
			, RunsDown( column.TopTransform.GetTranslation().Z < 0.0 )
			, IsFlipped( column.FlipsDownwardFlow && RunsDown != column.IsReversed )
		{
			// The limit keeps a damaged save from filling the memory.
			constexpr float MaxNumSegments = 10000.f;
			const float Height = Column.SegmentHeight;
			const float Length = FConveyorLiftColumn::GetLengthBetweenHoles( Column.TopTransform.GetTranslation().Z, Column.BottomHole, Column.TopHole );
			if( Height >= 1.f && FMath::Abs( Length ) / Height < MaxNumSegments )
			{
				const bool IsOne = Column.DrawsShortDropAsOne && RunsDown && Length <= Height;
				Num = IsOne ? 1 : FMath::Max( 1, FMath::FloorToInt( Length / Height + 0.5f ) + ( Column.BottomHole && Column.TopHole ? 0 : 1 ) );
				EndsWithHalf = Column.TopHole && ( !Column.BottomHole || RunsDown ) && FMath::FloorToInt( Length ) % FMath::FloorToInt( Height ) != 0;
			}
		}

		/** Returns whether the segment is the half one in front of the open end of a lift that hangs from a floor hole. */
		bool IsHalfBeforeOpenEnd( int32 index ) const { return Column.BottomHole && RunsDown && !Column.TopHole && index == Num - 2; }

		/** Returns the relative height of a middle segment. */
		float GetZ( int32 index ) const
		{
			const float Height = Column.SegmentHeight;
			const float ToFace = GetLiftHoleThickness( Column.BottomHole ) / 2.f;
			if( !RunsDown )
			{
				return index * Height + ( Column.BottomHole ? ToFace : -50.f );
			}
			// Each segment hangs at the one above it. A half one that lay lower would stick out below the floor and hide the hole from aims.
			const float SegmentTop = ( Column.BottomHole ? -ToFace : Height - 50.f ) - index * Height;
			const bool IsHalfStep = ( index == Num - 1 && EndsWithHalf ) || IsHalfBeforeOpenEnd( index ) || ( IsFlipped && Column.BottomHole );
			return SegmentTop - ( IsHalfStep ? Height / 2.f : Height );
		}

		const FConveyorLiftColumn& Column;
		const bool RunsDown;
		const bool IsFlipped;
		/** Whether the last segment is a half one. */
		bool EndsWithHalf = false;
		int32 Num = 1;
	};
}

float FConveyorLiftColumn::GetLengthBetweenHoles( double height, const AKRBuildablePassthrough* bottomHole, const AKRBuildablePassthrough* topHole )
{
	return static_cast<float>( FMath::Abs( height ) ) - ( GetLiftHoleThickness( bottomHole ) + GetLiftHoleThickness( topHole ) ) / 2.f;
}

TArray<FConveyorLiftColumn::FSegment> FConveyorLiftColumn::MakeSegments() const
{
	const FLiftColumnCut Cut( *this );
	const FVector Top = TopTransform.GetTranslation();
	const FTransform Mirror( FRotator( 180.0, 0.0, 0.0 ), Top + FVector::UpVector * ( !BottomHole && TopHole ? 0.0 : FlipOffset ) );

	TArray<FSegment> Segments;
	Segments.Reserve( Cut.Num );
	for( int32 Index = 0; Index < Cut.Num; ++Index )
	{
		const bool IsLast = Index == Cut.Num - 1;
		if( Index == 0 && !BottomHole )
		{
			Segments.Add( { Cut.RunsDown ? TopMesh : BottomMesh, FTransform::Identity } );
		}
		else if( IsLast && !TopHole )
		{
			Segments.Add( { Cut.RunsDown ? BottomMesh : TopMesh, FTransform( TopTransform.GetRotation(), Top ) } );
		}
		else
		{
			const bool IsHalf = IsLast ? Cut.EndsWithHalf : Index > 0 && Cut.IsHalfBeforeOpenEnd( Index );
			const FTransform Upright( TopTransform.GetRotation(), FVector::UpVector * Cut.GetZ( Index ) );
			Segments.Add( { IsHalf ? HalfMidMesh : MidMesh, Cut.IsFlipped ? Upright * Mirror : Upright } );
		}
	}
	return Segments;
}
