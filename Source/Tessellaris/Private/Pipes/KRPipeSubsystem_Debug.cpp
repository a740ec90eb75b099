/*
 * Records samples from probed fluid integrants and draws them, together with network details and
 * visualization legends, on the debug canvas. Debug_ProbeIntegrant reads the fluid box of each
 * probed integrant and adds one value to each of its plots. DisplayDebug draws what is stored and
 * takes no samples itself, so a plot stands still until probing runs again. It also picks one
 * visualization mode from the table below and hands it to the networks. The two lists that the
 * Debug_ methods edit decide which networks take part and which integrants are sampled.
 */
#include "Pipes/KRPipeSubsystem.h"

#include "DisplayDebugHelpers.h"
#include "DrawDebugHelpers.h"
#include "Engine/Canvas.h"
#include "Pipes/KRPipeNetwork.h"

namespace PipeDebugDisplay
{
	// Links a showdebug category to the mode that it switches on and to the legend, with one array
	// entry for each line of text.
	struct FVisualization
	{
		const TCHAR* Category;
		EDebugPipeVisualization Mode;
		TArray<const TCHAR*> Legend;
	};

	static const FVisualization Visualizations[] = {
		{ TEXT( "PipeDetails" ), EDebugPipeVisualization::Text, { TEXT( "Visualization: Text" ) } },
		{ TEXT( "PipePressure" ), EDebugPipeVisualization::Pressure,
			{ TEXT( "Visualization: Pressure (Overfill)" ), TEXT( "White: 0 - 100 %" ), TEXT( "Yellow: 100 - P %" ), TEXT( "Orange: P - MAX OVERFILL %" ),
				TEXT( "Red: MAX OVERFILL" ), TEXT( "P: The point at which maximum pressure is achieved." ) } },
		{ TEXT( "PipePressureGroups" ), EDebugPipeVisualization::PressureGroups, { TEXT( "Visualization: Pressure Groups" ), TEXT( "Black: No group" ) } },
		{ TEXT( "PipeDeltaPressure" ), EDebugPipeVisualization::DeltaPressure,
			{ TEXT( "Visualization: Delta Pressure" ), TEXT( "White: No delta" ), TEXT( "Red: +" ), TEXT( "Green: -" ) } },
		{ TEXT( "PipeFlow" ), EDebugPipeVisualization::Flow,
			{ TEXT( "Visualization: Pipe Flow" ), TEXT( "White: 0 %" ), TEXT( "Yellow: 0 - 50 %" ), TEXT( "Orange: 50 - 100 %" ), TEXT( "Red: 100 %" ) } },
		{ TEXT( "PipeMoveToOverfillRatio" ), EDebugPipeVisualization::MoveToOverfillRatio,
			{ TEXT( "Visualization: Pipe Move To Overfill Ratio" ), TEXT( "Green: > 2" ), TEXT( "Yellow: 2 - 1.5" ), TEXT( "Orange: 1.5 - 1" ),
				TEXT( "Red: < 1" ) } },
	};

	static void DrawLine( UCanvas& canvas, const FString& text, float lineHeight, float& YPos )
	{
		canvas.DisplayDebugManager.DrawString( text );
		YPos += lineHeight;
	}

	/** Draws the title and, below it, the samples with the newest at the right edge. */
	static void DrawPlot( UCanvas& canvas, const TCHAR* title, const FFluidProbePlot& plot, float lineHeight, float& YPos )
	{
		constexpr double Width = FFluidProbePlot::MaxNumSamples;
		constexpr float Height = 60.f;
		DrawLine( canvas, title, lineHeight, YPos );
		// Moved before the lambda is made, because the lambda copies YPos and uses it as the
		// bottom edge of the plot.
		YPos += Height;

		const auto ToCanvas = [ &plot, YPos ]( double age, float value )
		{
			// Share is the height within the range: with a range of -10 to 10, a value of 5 gives
			// 0.75 and lies 45 units above the bottom. The lower limit on the divisor avoids a
			// division by zero when both ends of the range are equal, and the clamp keeps outliers
			// inside the plot.
			const double Share = ( value - plot.Range.X ) / FMath::Max( plot.Range.Y - plot.Range.X, UE_DOUBLE_KINDA_SMALL_NUMBER );
			return FVector2D( Width - age, YPos - Height * FMath::Clamp( Share, 0.0, 1.0 ) );
		};
		for( const FFluidProbePlot::FReferenceLine& Line : plot.ReferenceLines )
		{
			DrawDebugCanvas2DLine( &canvas, ToCanvas( Width, Line.Value ), ToCanvas( 0.0, Line.Value ), Line.Color );
		}
		// Starts at 1 because each segment joins a sample to the next newer one, so a single
		// sample draws nothing.
		for( int32 Age = 1; Age < plot.Samples.Num(); ++Age )
		{
			DrawDebugCanvas2DLine( &canvas, ToCanvas( Age, plot.Samples[ Age ] ), ToCanvas( Age - 1, plot.Samples[ Age - 1 ] ), FLinearColor::White );
		}
	}

	static void DrawProbes( UCanvas& canvas, const TArray<FProbedFluidIntegrant>& probes, float lineHeight, float& YPos )
	{
		if( probes.IsEmpty() )
		{
			DrawLine( canvas, TEXT( "No pipes probed." ), lineHeight, YPos );
		}
		for( const FProbedFluidIntegrant& Probe : probes )
		{
			// An integrant that was destroyed after the last probing shows up as "None" with its
			// old samples, until Debug_ProbeIntegrant drops the entry.
			DrawLine( canvas, GetNameSafe( Probe.Integrant.Get() ), lineHeight, YPos );
			DrawPlot( canvas, TEXT( "Flow" ), Probe.Flow, lineHeight, YPos );
			DrawPlot( canvas, TEXT( "Flow Limits" ), Probe.FlowLimit, lineHeight, YPos );
			DrawPlot( canvas, TEXT( "Content" ), Probe.Content, lineHeight, YPos );
			DrawPlot( canvas, TEXT( "Pressure" ), Probe.Pressure, lineHeight, YPos );
			DrawPlot( canvas, TEXT( "Pressure Delta" ), Probe.DeltaPressure, lineHeight, YPos );
			DrawPlot( canvas, TEXT( "Pressure Group" ), Probe.PressureGroup, lineHeight, YPos );
		}
	}
}

void FFluidProbePlot::AddSample( float value, float min, float max )
{
	// Index 0 is the newest sample, so shortening the array drops the oldest. Cutting to one below
	// the maximum leaves room for the insertion, and the count never exceeds MaxNumSamples.
	Samples.SetNum( FMath::Min( Samples.Num(), MaxNumSamples - 1 ) );
	Samples.Insert( value, 0 );
	// One range serves the whole plot, so older samples are also drawn on the scale of the newest
	// one.
	Range = FVector2D( min, max );
}

void AKRPipeSubsystem::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos )
{
	canvas->DisplayDebugManager.SetDrawColor( FColor::White );
	if( debugDisplay.IsDisplayOn( TEXT( "PipeNetworks" ) ) )
	{
		PipeDebugDisplay::DrawLine( *canvas, GetName(), YL, YPos );
		PipeDebugDisplay::DrawLine( *canvas, FString::Printf( TEXT( "Number of networks: %i" ), mNetworks.Num() ), YL, YPos );
		PipeDebugDisplay::DrawLine( *canvas, FString::Printf( TEXT( "ID counter: %i" ), mIDCounter ), YL, YPos );
		PipeDebugDisplay::DrawLine( *canvas, TEXT( "Networks" ), YL, YPos );
		for( const auto& Entry : mNetworks )
		{
			PipeDebugDisplay::DrawLine( *canvas, FString::Printf( TEXT( "Network ID %i" ), Entry.Key ), YL, YPos );
			Entry.Value->Debug_DisplayDetails( canvas, debugDisplay, YL, YPos, 20.f );
		}
	}
	if( debugDisplay.IsDisplayOn( TEXT( "PipeProbing" ) ) )
	{
		PipeDebugDisplay::DrawProbes( *canvas, mProbedIntegrants, YL, YPos );
	}

	EDebugPipeVisualization Mode = EDebugPipeVisualization::None;
	for( const PipeDebugDisplay::FVisualization& Visualization : PipeDebugDisplay::Visualizations )
	{
		if( debugDisplay.IsDisplayOn( Visualization.Category ) )
		{
			// With several categories on, all their legends are drawn, but the last match in table
			// order sets the mode.
			Mode = Visualization.Mode;
			for( const TCHAR* const Line : Visualization.Legend )
			{
				PipeDebugDisplay::DrawLine( *canvas, Line, YL, YPos );
			}
		}
	}
	for( const auto& Entry : mNetworks )
	{
		// An empty list stands for all networks. Once it has an entry, networks outside it get no
		// call, not even one with None.
		if( mDisplayDebugNetworkList.IsEmpty() || mDisplayDebugNetworkList.Contains( Entry.Value ) )
		{
			Entry.Value->Debug_PipeVisualization( Mode );
		}
	}
}

void AKRPipeSubsystem::Debug_AddToDisplayDebugList( int32 networkID )
{
	if( AKRPipeNetwork* const Network = FindPipeNetwork( networkID ) )
	{
		mDisplayDebugNetworkList.Add( Network );
	}
}

// The integrant must not be null. Adding it twice gives two entries with separate plots, and one
// call to Debug_RemoveProbedFluidIntegrant removes both.
void AKRPipeSubsystem::Debug_AddProbedFluidIntegrant( IKRFluidIntegrantInterface* integrant )
{
	mProbedIntegrants.AddDefaulted_GetRef().Integrant = integrant->_getUObject();
}

void AKRPipeSubsystem::Debug_RemoveProbedFluidIntegrant( IKRFluidIntegrantInterface* integrant )
{
	mProbedIntegrants.RemoveAll( [ integrant ]( const FProbedFluidIntegrant& probe ) { return probe.Integrant.Get() == integrant->_getUObject(); } );
}

void AKRPipeSubsystem::Debug_ProbeIntegrant()
{
	// Has to come first, since the loop dereferences the weak pointers without a check.
	mProbedIntegrants.RemoveAll( []( const FProbedFluidIntegrant& probe ) { return !probe.Integrant.IsValid(); } );
	for( FProbedFluidIntegrant& Probe : mProbedIntegrants )
	{
		const FFluidBox& Box = *Cast<IKRFluidIntegrantInterface>( Probe.Integrant.Get() )->GetFluidBox();
		// The symmetric range puts zero flow at half height, so the direction of the flow can be
		// read from the plot.
		Probe.Flow.AddSample( Box.FlowThrough, -Box.FlowLimit, Box.FlowLimit );
		Probe.FlowLimit.AddSample( Box.EffectiveFlowLimit, 0.f, Box.FlowLimit );
		Probe.Content.AddSample( Box.Content, 0.f, Box.GetMaxContentWithOverfill() );
		Probe.Content.ReferenceLines = { { FLinearColor::Yellow, Box.MaxContent }, { FLinearColor::Red, Box.GetContentAtFullPressure() } };

		// These values have no natural bound, so their plots grow to the largest value seen.
		const float MaxDelta = FMath::Max<float>( Probe.DeltaPressure.Range.Y, FMath::Abs( Box.DeltaPressure ) );
		// AddSample stores the range, which the next call reads back as the largest value so far.
		// After a maximum of 4, a delta of -6 widens the range to -6 to 6, and a following 2
		// leaves it there.
		Probe.DeltaPressure.AddSample( Box.DeltaPressure, -MaxDelta, MaxDelta );
		Probe.Pressure.AddSample( Box.Pressure, 0.f, FMath::Max<float>( Probe.Pressure.Range.Y, Box.Pressure ) );
		Probe.PressureGroup.AddSample( Box.DebugPressureGroup, INDEX_NONE, FMath::Max<float>( Probe.PressureGroup.Range.Y, Box.DebugPressureGroup ) );
	}
}
