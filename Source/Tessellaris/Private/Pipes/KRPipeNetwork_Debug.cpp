/*
 * Draws the state of a pipe network for debugging, from the junctions in its update list.
 * Debug_PipeVisualization walks that list and draws either a coloured sphere or a block of text at
 * each junction, depending on the mode. The colour modes compare a value of the junction or its
 * box with rising bounds. Nothing here changes the network, and an empty update list draws
 * nothing.
 */
#include "Pipes/KRPipeNetwork.h"

#include "DrawDebugHelpers.h"
#include "Engine/Canvas.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "Math/RandomStream.h"

static FString GetDebugFluidName( TSubclassOf<UKRItemDescriptor> fluid ) { return fluid ? UKRItemDescriptor::GetItemName( fluid ).ToString() : TEXT( "None" ); }

static FString DescribePipeJunctionState( const PipeJunction& junction, const FString& fluidName )
{
	const FFluidBox& Box = *junction.CurrentFluidBox;
	return FString::Printf( TEXT( "%s\n" ), *junction.DebugName() )
		+ FString::Printf( TEXT( "C: %.1f %% (%.1f/%.1f)\n" ), Box.GetFill() * 100.f, Box.Content, Box.MaxContent )
		+ FString::Printf( TEXT( "Flow (Through, Fill, Drain): %.1f (%.1f, %.1f, %.1f)\n" ), junction.Flow, Box.FlowThrough, Box.FlowFill, Box.FlowDrain )
		+ FString::Printf( TEXT( "H: %.1f\n" ), Box.ColumnHeight )
		+ FString::Printf( TEXT( "Z/HZ-LZ=dZ/coZ/poZ: %.1f/%.1f-%.1f=%.1f/%.1f/%.1f\n" ), Box.Height, Box.HighZ, Box.LowZ, Box.HighZ - Box.LowZ,
			junction.CurrentOffsetZ, junction.PreviousOffsetZ )
		+ FString::Printf( TEXT( "DP: %.4f\n" ), Box.DeltaPressure )
		+ FString::Printf(
			TEXT( "[G] P+(A * T): [%i] %.1f+ (%.0f * %.0f)\n\n" ), Box.DebugPressureGroup, Box.Pressure, Box.AddedPressure, Box.AddedPressureScale )
		+ FString::Printf( TEXT( "[ %s ]" ), *fluidName );
}

/** Returns the lowest colour for a value below the first bound, and then yellow, orange and red from each bound on. */
static FColor PickPipeDebugBand( float value, FColor lowest, float yellow, float orange, float red )
{
	return value < yellow ? lowest : value < orange ? FColor::Yellow : value < red ? FColor::Orange : FColor::Red;
}

static FColor GetPipeJunctionColor( const PipeJunction& junction, EDebugPipeVisualization mode )
{
	constexpr float Tolerance = UE_KINDA_SMALL_NUMBER;
	const FFluidBox& Box = *junction.CurrentFluidBox;
	switch( mode )
	{
	case EDebugPipeVisualization::Pressure:
		// White is a box that is not yet full, yellow and orange are growing overfill, and red is
		// the maximum. The tolerance lets a box that stops just short of the maximum still turn
		// red.
		return PickPipeDebugBand( Box.Content, FColor::White, Box.MaxContent, Box.GetContentAtFullPressure(), Box.GetMaxContentWithOverfill() - Tolerance );
	case EDebugPipeVisualization::PressureGroups:
	{
		// The group number is the seed, so a group keeps its colour from frame to frame. Starting
		// at 64 keeps the channels from being too dark to tell from the black of a box without a
		// group.
		const FRandomStream Random( Box.DebugPressureGroup );
		const auto Channel = [ &Random ] { return static_cast<uint8>( Random.RandRange( 64, 255 ) ); };
		return Box.DebugPressureGroup < 0 ? FColor::Black : FColor{ Channel(), Channel(), Channel() };
	}
	case EDebugPipeVisualization::DeltaPressure:
		return Box.DeltaPressure > Tolerance ? FColor::Red : Box.DeltaPressure < -Tolerance ? FColor::Green : FColor::White;
	case EDebugPipeVisualization::Flow:
		// Direction does not matter here. With a FlowLimit of 10, a flow of 3 is yellow, 7 is
		// orange and 10 is red.
		return PickPipeDebugBand( FMath::Abs( junction.Flow ), FColor::White, Tolerance, Box.FlowLimit / 2.f, Box.FlowLimit - Tolerance );
	default:
	{
		// The legend gives the overfill room as a multiple of the moved volume, so its bounds are inverted here.
		const float MovedShare = FMath::Abs( junction.FlowAmount ) / ( Box.MaxContent * Box.MaxOverfillPct );
		return PickPipeDebugBand( MovedShare, FColor::Green, 1.f / 2.f, 1.f / 1.5f, 1.f );
	}
	}
}

void AKRPipeNetwork::Debug_DisplayDetails( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos, float indent ) const
{
	canvas->DisplayDebugManager.DrawString( FString::Printf( TEXT( "Integrants %i, Update List %i, Type '%s'" ), mFluidIntegrants.Num(), mUpdateList.Num(),
												*GetDebugFluidName( mFluidDescriptor ) ),
		indent );
	// Moves the caller's position down by the one line drawn here, so the next text does not cover
	// it.
	YPos += YL;
}

void AKRPipeNetwork::Debug_PipeVisualization( EDebugPipeVisualization mode ) const
{
	constexpr double MaxTextDistance = 5000.0;
	if( mode == EDebugPipeVisualization::None )
	{
		return;
	}
	const APlayerController* const Viewer = GetWorld()->GetFirstPlayerController();
	FVector ViewLocation;
	FRotator ViewRotation;
	// Without a player controller ViewLocation has no value, which is why the distance test below
	// asks for Viewer first.
	if( Viewer )
	{
		Viewer->GetPlayerViewPoint( ViewLocation, ViewRotation );
	}
	for( const PipeJunction& Junction : mUpdateList )
	{
		// The marker rises with the fill, by 25 units at half full and by 50 at most, so overfill
		// does not lift it further.
		const FVector Location = Junction.DebugLocation() + FVector::UpVector * ( FMath::Min( Junction.CurrentFluidBox->GetFill(), 1.f ) * 50.f );
		if( mode != EDebugPipeVisualization::Text )
		{
			DrawDebugSphere( GetWorld(), Location, 80.f, 8, GetPipeJunctionColor( Junction, mode ) );
		}
		else if( Viewer && FVector::Dist( Location, ViewLocation ) < MaxTextDistance )
		{
			DrawDebugString( GetWorld(), Location, DescribePipeJunctionState( Junction, GetDebugFluidName( mFluidDescriptor ) ) );
		}
	}
}
