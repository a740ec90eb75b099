/*
 * Writes the state of the railroad as debug text and draws signal blocks and reservations onto the
 * tracks. DisplayDebug tests the name of each display and passes a page on to helpers that write
 * one section each. The page holds a reference to the caller's vertical position, so each section
 * starts below the one before, and so does the output of the scheduler. The helpers only read from
 * the trains, and turn the units of the simulation into metres, tonnes, km/h and kilonewtons
 * before printing. Blocks and reservations are drawn in the world instead of on the page.
 */
#include "Railroad/KRRailroadSubsystem.h"

#include "Buildables/KRBuildableRailroadStation.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "DisplayDebugHelpers.h"
#include "Engine/Canvas.h"
#include "EnumName.h"
#include "HAL/IConsoleManager.h"
#include "Power/KRPowerInfoComponent.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRLocomotiveMovementComponent.h"
#include "Railroad/KRRailroadFunctionLibrary.h"
#include "Railroad/KRRailroadSignalBlock.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainScheduler.h"
#include "Railroad/KRTrainStationIdentifier.h"

namespace RailroadDebugDisplay
{
	// An index outside the list of trains is allowed: only the number of trains is shown then.
	static TAutoConsoleVariable<int32> DebuggedTrainIndex(
		TEXT( "Trains.DebuggedTrainIndex" ), 0, TEXT( "Set the train index to display debug information for in the ShowDebug Trains output.\n" ) );

	static constexpr float Indent = 8.f;

	/** Writes lines below each other. */
	struct FPage
	{
		FDisplayDebugManager& Display;
		const float LineHeight;
		// A reference to the position of the caller, who goes on writing below the last line of
		// the page.
		float& YPos;

		void Line( const FString& text, float indent = 0.f )
		{
			Display.DrawString( text, indent );
			YPos += LineHeight;
		}
	};

	static float ToMetres( float centimetres ) { return centimetres / 100.f; }
	static float ToTonnes( float kilograms ) { return kilograms / 1000.f; }
	static float ToKmh( float speed ) { return speed / UKRRailroadVehicleMovementComponent::SpeedPerKmh; }
	static float ToKilonewtons( float force ) { return force / UKRRailroadVehicleMovementComponent::ForcePerKilonewton; }

	/** Returns the slope in percent of a track that climbs or falls by this share of its length. Slopes are shown up to 45 degrees. */
	static float ToPercent( float grade )
	{
		// The grade is the sine of the slope angle, while percent means height over horizontal
		// distance, its tangent. A grade of 0.6 is an angle of 36.9 degrees and gives 75 percent,
		// and so does -0.6, since the sign is dropped. The clamp keeps rounding errors out of
		// Asin, which is not defined beyond 1. The limit of 45 degrees makes 100 percent the
		// highest value shown.
		return FMath::Tan( FMath::Min( FMath::Abs( FMath::Asin( FMath::Clamp( grade, -1.f, 1.f ) ) ), UE_PI / 4.f ) ) * 100.f;
	}

	// Serves the enums. A weak pointer to a connection takes the overload below, because C++
	// prefers a plain function to a template that fits equally well.
	template<typename T> static FString NameOf( T value ) { return GetEnumName( value ); }

	static FString NameOf( const TWeakObjectPtr<UKRRailroadTrackConnectionComponent>& connection )
	{
		// A connection that is gone is no error here: both names then read "None".
		return FString::Printf( TEXT( "%s::%s" ), *GetNameSafe( connection.IsValid() ? connection->GetTrack() : nullptr ), *GetNameSafe( connection.Get() ) );
	}

	static void ShowAtc( FPage& page, const FTrainAtcData& atc, float maxSpeed )
	{
		page.Line( FString::Printf( TEXT( "ATC (%i points)" ), atc.TargetPoints.Num() ) );
		// The path is dereferenced in the next line, so it may only be printed while there is one.
		if( atc.HasPath() )
		{
			// The second number is the last index and not the count: a path of five points shows
			// "of 4".
			page.Line( FString::Printf( TEXT( "Path Segment: %i of %i" ), atc.CurrentPathSegment, atc.Path->PathPoints.Num() - 1 ), Indent );
		}
		page.Line( FString::Printf(
					   TEXT( "ATC Speed: %i, Target: %i" ), FMath::RoundToInt( ToKmh( atc.CurrentSpeed ) ), FMath::RoundToInt( ToKmh( atc.TargetSpeed ) ) ),
			Indent );
		page.Line( FString::Printf( TEXT( "ATC Current: %s, Dist: %.2f, Brake Dist: %.2f" ), *NameOf( atc.CurrentConnection ),
					   ToMetres( atc.CurrentConnectionDistance ), ToMetres( atc.BrakeDistance ) ),
			Indent );
		const FTrainAtcData::FRestrictiveSignal& Restriction = atc.NextRestrictiveSignal;
		page.Line( FString::Printf( TEXT( "ATC Restrictive: %s, Dist: %.2f, Spd: %.2f, Grade: %.1f %%, Stop Offset: %.1f" ), *NameOf( Restriction.Connection ),
					   ToMetres( Restriction.Distance ), ToKmh( Restriction.Speed ), ToPercent( Restriction.Grade ), ToMetres( Restriction.StopOffset ) ),
			Indent );
		// Three points at most, to leave room for the sections below. The heading gives the full
		// number.
		for( int32 Index = 0; Index < FMath::Min( atc.TargetPoints.Num(), 3 ); ++Index )
		{
			const FTrainAtcPoint& Point = atc.TargetPoints[ Index ];
			// The speed is not a limit stored in the point: it is 0 where the train must stop, and
			// the top speed of the train otherwise.
			page.Line( FString::Printf( TEXT( "ATC %i: %s, Dist: %i m, Grade: %.1f %%, Spd: %i, Sig: %s" ), Index, *NameOf( Point.TrackConnection ),
						   FMath::RoundToInt( ToMetres( Point.Distance ) ), ToPercent( Point.Grade ),
						   FMath::RoundToInt( ToKmh( Point.MustStop() ? 0.f : maxSpeed ) ), *NameOf( Point.SignalAspect ) ),
				Indent );
		}
	}

	static void ShowSimulation( FPage& page, const FTrainSimulationData& data )
	{
		page.Line( FString::Printf( TEXT( "Simulation Data (%i vehicles)" ), data.SimulatedVehicles.Num() ) );
		page.Line( FString::Printf( TEXT( "First Vehicle: %s" ), *GetNameSafe( data.FirstVehicle ) ), Indent );
		// Pairs of label and value, so that one loop can print them all in the same format. The
		// order here is the order on the screen.
		const TPair<const TCHAR*, float> Forces[] = {
			{ TEXT( "Fgravity" ), data.GravityForce },
			{ TEXT( "Ftraction" ), data.TractiveForce },
			{ TEXT( "Fgrade" ), data.GradientForce },
			{ TEXT( "Fres" ), data.ResistanceForce },
			{ TEXT( "Fbrake(air)" ), data.AirBrakingForce },
			{ TEXT( "Fbrake(dyn)" ), data.DynamicBrakingForce },
		};
		// The forces share one line, each 180 units to the right of the one before. The line is
		// counted once, after the loop.
		float Offset = Indent;
		for( const TPair<const TCHAR*, float>& Force : Forces )
		{
			page.Display.DrawString( FString::Printf( TEXT( "%s %.1f kN" ), Force.Key, ToKilonewtons( Force.Value ) ), Offset );
			Offset += 180.f;
		}
		page.YPos += page.LineHeight;
		page.Line( FString::Printf( TEXT( "Catch Offset: %.1f m" ), ToMetres( data.CatchOffset ) ), Indent );
	}

	/** A value of each vehicle, of which the last row shows the sum or the mean. */
	struct FVehicleColumn
	{
		const TCHAR* Title;
		const TCHAR* Unit;
		// True for amounts that add up over the train, such as mass, force and power. Speeds,
		// slopes and curvature are averaged instead, as their sum would mean nothing.
		bool IsSummed;
		// A plain function pointer, so the lambdas in the table cannot capture anything and must
		// get all they need from the movement component.
		float ( *GetValue )( const UKRRailroadVehicleMovementComponent& movement );
	};

	// Returns null for a vehicle that is not a locomotive. The two power columns then show 0,
	// which also leaves the total right.
	static const UKRPowerInfoComponent* FindPowerInfo( const UKRRailroadVehicleMovementComponent& movement )
	{
		const AKRLocomotive* const Locomotive = Cast<AKRLocomotive>( movement.GetOwningRailroadVehicle() );
		return Locomotive ? Locomotive->GetPowerInfo() : nullptr;
	}

	using FMovement = UKRRailroadVehicleMovementComponent;
	// The heading, the vehicle rows and the totals all run over this table, so a new entry shows
	// up in each of them with no other change. The track grade is an angle in radians. The percent
	// column therefore takes its sine first, because ToPercent expects a share of the length: 0.1
	// radians has a sine of 0.0998 and shows as 10.0 percent.
	static const FVehicleColumn VehicleColumns[] = {
		{ TEXT( "Mass" ), TEXT( "t" ), true, []( const FMovement& vehicle ) { return ToTonnes( vehicle.GetTareMass() ); } },
		{ TEXT( "Payload" ), TEXT( "t" ), true, []( const FMovement& vehicle ) { return ToTonnes( vehicle.GetPayloadMass() ); } },
		{ TEXT( "Velocity" ), TEXT( "km/h" ), false, []( const FMovement& vehicle ) { return ToKmh( vehicle.GetForwardSpeed() ); } },
		{ TEXT( "Grade" ), TEXT( "deg" ), false, []( const FMovement& vehicle ) { return FMath::RadiansToDegrees( vehicle.GetTrackGrade() ); } },
		{ TEXT( "Grade" ), TEXT( "%" ), false, []( const FMovement& vehicle ) { return ToPercent( FMath::Sin( vehicle.GetTrackGrade() ) ); } },
		{ TEXT( "Curvature" ), TEXT( "deg" ), false, []( const FMovement& vehicle ) { return FMath::RadiansToDegrees( vehicle.GetTrackCurvature() ); } },
		{ TEXT( "Ftraction" ), TEXT( "kN" ), true, []( const FMovement& vehicle ) { return ToKilonewtons( vehicle.GetTractiveForce() ); } },
		{ TEXT( "Fbrake (air)" ), TEXT( "kN" ), true, []( const FMovement& vehicle ) { return ToKilonewtons( vehicle.GetAirBrakingForce() ); } },
		{ TEXT( "Fbrake (dynamic)" ), TEXT( "kN" ), true, []( const FMovement& vehicle ) { return ToKilonewtons( vehicle.GetDynamicBrakingForce() ); } },
		{ TEXT( "Froll" ), TEXT( "kN" ), true, []( const FMovement& vehicle ) { return ToKilonewtons( vehicle.GetRollingResistance() ); } },
		{ TEXT( "Fcurve" ), TEXT( "kN" ), true, []( const FMovement& vehicle ) { return ToKilonewtons( vehicle.GetCurvatureResistance() ); } },
		{ TEXT( "Fdrag" ), TEXT( "kN" ), true, []( const FMovement& vehicle ) { return ToKilonewtons( vehicle.GetAirResistance() ); } },
		{ TEXT( "Fgrade" ), TEXT( "kN" ), true, []( const FMovement& vehicle ) { return ToKilonewtons( vehicle.GetGradientForce() ); } },
		{ TEXT( "Power" ), TEXT( "MW" ), true,
			[]( const FMovement& vehicle ) { return FindPowerInfo( vehicle ) ? FindPowerInfo( vehicle )->GetTargetConsumption() : 0.f; } },
		{ TEXT( "Regenerative" ), TEXT( "MW" ), true,
			[]( const FMovement& vehicle ) { return FindPowerInfo( vehicle ) ? FindPowerInfo( vehicle )->GetBaseProduction() : 0.f; } },
	};

	static FString DescribeControls( const UKRRailroadVehicleMovementComponent& movement )
	{
		const AKRRailroadVehicle& Vehicle = *movement.GetOwningRailroadVehicle();
		// The arrow shows how the vehicle stands in its train: it points left when the orientation
		// is not reversed, and right when it is.
		const TCHAR* const Direction = Vehicle.IsOrientationReversed() ? TEXT( "--->" ) : TEXT( "<---" );
		const UKRLocomotiveMovementComponent* const Locomotive = Cast<UKRLocomotiveMovementComponent>( &movement );
		// Only locomotives have a role and a reverser, so other vehicles show the arrow alone.
		if( !Locomotive )
		{
			return Direction;
		}
		const UEnum* const Roles = StaticEnum<EMultipleUnitControl>();
		const FString Role = Roles->GetDisplayNameTextByValue( static_cast<int64>( Locomotive->GetOwningLocomotive()->GetMultipleUnitRole() ) ).ToString();
		const int32 Reverser = Locomotive->GetReverser();
		// Only the sign of the reverser counts here: above zero is F, below zero is R, and zero
		// itself is N.
		return FString::Printf( TEXT( "%s %s %s" ), *Role, Direction, Reverser > 0 ? TEXT( "F" ) : Reverser < 0 ? TEXT( "R" ) : TEXT( "N" ) );
	}

	static void ShowVehicles( FPage& page, const FTrainSimulationData& data )
	{
		constexpr float NameWidth = 200.f;
		constexpr float ColumnWidth = 110.f;
		// Writes one row of the table. The callback supplies the text of each column, which lets
		// the heading, the vehicles and the totals share the same layout. It is held by reference
		// only and is used up before the call returns.
		const auto ShowRow = [ & ]( const FString& name, const FString& controls, TFunctionRef<FString( const FVehicleColumn& )> describe )
		{
			page.Display.DrawString( name );
			page.Display.DrawString( controls, NameWidth );
			// The value columns start after the name and the controls, at 200 + 110 = 310, and the
			// next ones follow at 420, 530 and so on.
			float Offset = NameWidth + ColumnWidth;
			for( const FVehicleColumn& Column : VehicleColumns )
			{
				page.Display.DrawString( describe( Column ), Offset );
				Offset += ColumnWidth;
			}
			// The cells lie side by side, so the position moves down once for the whole row.
			page.YPos += page.LineHeight;
		};
		const auto DescribeValue = []( const FVehicleColumn& column, float value ) { return FString::Printf( TEXT( "%.1f %s" ), value, column.Unit ); };

		ShowRow( TEXT( "Vehicle" ), TEXT( "Reverser" ), []( const FVehicleColumn& column ) { return FString( column.Title ); } );
		for( const UKRRailroadVehicleMovementComponent* const Movement : data.SimulatedMovements )
		{
			// Strips the parts that blueprint instances have in common, to fit the narrow column:
			// "BP_Wagon_C_12" becomes "Wagon12".
			const FString Name =
				Movement->GetOwner()->GetName().Replace( TEXT( "BP_" ), TEXT( "" ) ).Replace( TEXT( "_C_" ), TEXT( "" ) ).Replace( TEXT( "KR" ), TEXT( "" ) );
			ShowRow(
				Name, DescribeControls( *Movement ), [ & ]( const FVehicleColumn& column ) { return DescribeValue( column, column.GetValue( *Movement ) ); } );
		}
		// The last row walks over the vehicles once for each column. Speeds of 60, 60 and 57 km/h
		// show as 59.0, while masses of 20, 20 and 30 t show as 70.0.
		ShowRow( TEXT( "Tot/Avg" ), FString(),
			[ & ]( const FVehicleColumn& column )
			{
				float Sum = 0.f;
				for( const UKRRailroadVehicleMovementComponent* const Movement : data.SimulatedMovements )
				{
					Sum += column.GetValue( *Movement );
				}
				// The lower bound of 1 avoids a division by zero for a train with no simulated
				// vehicles, which then shows 0.
				return DescribeValue( column, column.IsSummed ? Sum : Sum / FMath::Max( data.SimulatedMovements.Num(), 1 ) );
			} );
	}

	static void ShowTrain( FPage& page, const AKRTrain& train, int32 index, bool hasAuthority )
	{
		const FTrainConsist& Consist = train.GetConsist();
		page.Line(
			FString::Printf( TEXT( "Train index '%i', named '%s' on track graph %i" ), index, *train.GetTrainName().ToString(), train.GetTrackGraphID() ) );
		page.Line( FString::Printf( TEXT( "Vehicles: %i, Length: %i m, Mass: %i t, Max Speed: %i km/h" ), Consist.Vehicles.Num(),
			FMath::RoundToInt( ToMetres( Consist.Length ) ), FMath::RoundToInt( ToTonnes( Consist.Mass ) ), FMath::RoundToInt( ToKmh( Consist.MaxSpeed ) ) ) );
		page.Line( FString::Printf( TEXT( "Self Driving: %s" ), train.IsSelfDrivingEnabled() ? TEXT( "Yes" ) : TEXT( "No" ) ) );
		// Error and state are left out while a player drives or the train stands without self
		// driving.
		if( train.IsSelfDrivingEnabled() )
		{
			page.Line( FString::Printf( TEXT( "Error: %s" ), *NameOf( train.GetSelfDrivingError() ) ), Indent );
			page.Line( FString::Printf( TEXT( "State: %s" ), *NameOf( train.GetSelfDrivingState() ) ), Indent );
		}
		page.Line( FString::Printf( TEXT( "Docked: %s, State: %s" ), train.IsDocked() ? TEXT( "Yes" ) : TEXT( "No" ), *NameOf( train.GetDockingState() ) ) );
		// The ATC section appears only where the subsystem has authority. On a client the page
		// goes straight on to the simulation.
		if( hasAuthority )
		{
			ShowAtc( page, train.GetAtcData(), Consist.MaxSpeed );
		}
		ShowSimulation( page, train.GetSimulationData() );
		ShowVehicles( page, train.GetSimulationData() );
	}

	// Draws stripes over the full length of the track. Two equal colors give a track of one color,
	// which the callers use to set blocks and approved reservations apart from queued ones.
	static void DrawTrack( const AKRBuildableRailroadTrack& track, FColor firstColor, FColor secondColor )
	{
		UKRRailroadFunctionLibrary::DrawDebugTrackStriped( &track, 0.f, track.GetLength(), firstColor, secondColor, 20.f );
	}
}

void AKRRailroadSubsystem::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos )
{
	canvas->DisplayDebugManager.SetDrawColor( FColor::White );
	// The values are matched to the members by position, so their order must follow that of FPage.
	RailroadDebugDisplay::FPage Page{ canvas->DisplayDebugManager, YL, YPos };
	if( debugDisplay.IsDisplayOn( TEXT( "Stations" ) ) )
	{
		Page.Line( FString::Printf( TEXT( "Stations: %i" ), mTrainStationIdentifiers.Num() ) );
		for( const AKRTrainStationIdentifier* const Station : mTrainStationIdentifiers )
		{
			if( Station ) // A client may not have received it yet.
			{
				Page.Line( FString::Printf( TEXT( "%s, Station: %s, Name: %s, Track: %i" ), *Station->GetName(), *GetNameSafe( Station->GetStation() ),
					*Station->GetStationName().ToString(), Station->GetTrackGraphID() ) );
			}
		}
	}
	if( debugDisplay.IsDisplayOn( TEXT( "Trains" ) ) )
	{
		Page.Line( FString::Printf( TEXT( "Number of trains: %i" ), mTrains.Num() ) );
		const int32 Index = RailroadDebugDisplay::DebuggedTrainIndex.GetValueOnGameThread();
		// The entry is tested as well as the index, because a replicated list can hold null for a
		// train that has not arrived.
		if( mTrains.IsValidIndex( Index ) && mTrains[ Index ] )
		{
			RailroadDebugDisplay::ShowTrain( Page, *mTrains[ Index ], Index, HasAuthority() );
		}
	}
	if( debugDisplay.IsDisplayOn( TEXT( "Tracks" ) ) )
	{
		Page.Line( FString::Printf( TEXT( "Number of track graphs: %i" ), mTrackGraphs.Num() ) );
		Page.Line( FString::Printf( TEXT( "ID counter: %i" ), mTrackGraphIDCounter ) );
		Page.Line( TEXT( "Graphs" ) );
		for( const TPair<int32, FTrackGraph>& Graph : mTrackGraphs )
		{
			Page.Line( FString::Printf( TEXT( "Graph %i" ), Graph.Key ) );
			Page.Line( FString::Printf( TEXT( "Tracks: %i" ), Graph.Value.Tracks.Num() ), RailroadDebugDisplay::Indent );
			Page.Line( FString::Printf( TEXT( "Signal Blocks: %i" ), Graph.Value.SignalBlocks.Num() ), RailroadDebugDisplay::Indent );
		}
	}
	if( debugDisplay.IsDisplayOn( TEXT( "TrainSignals" ) ) )
	{
		Page.Line( TEXT( "Showing signal block coloring." ) );
		DrawDebugSignalBlocks();
	}
	// The scheduler is called whatever displays are on, and gets the display info to choose by.
	// The name is tested here only to report that there is no scheduler.
	if( mTrainScheduler )
	{
		mTrainScheduler->DisplayDebug( canvas, debugDisplay, YL, YPos );
	}
	else if( debugDisplay.IsDisplayOn( TEXT( "TrainScheduler" ) ) )
	{
		Page.Line( TEXT( "No train scheduler present." ) );
	}
	if( debugDisplay.IsDisplayOn( TEXT( "TrainReservations" ) ) )
	{
		Page.Line( TEXT( "Colors:\nRed: Block Occupied\nYellow: Approved Exclusive Reservation\nYellow/White: Queued Exclusive Reservation\n"
						 "Cyan: Approved Path Reservation\nCyan/White: Queued Path Reservation\n" ) );
		DrawDebugReservations();
	}
}

void AKRRailroadSubsystem::DrawDebugSignalBlocks() const
{
	for( const TPair<int32, FTrackGraph>& Graph : mTrackGraphs )
	{
		for( const AKRBuildableRailroadTrack* const Track : Graph.Value.Tracks )
		{
			if( Track->GetSignalBlock().IsValid() )
			{
				// Takes the color from the same function as the block visualization, so a block
				// looks alike in both. The palette repeats, so different blocks can share a color:
				// with 4 colors, IDs 2 and 6 do.
				const FColor Color = GetBlockVisualizationColor( Track->GetSignalBlockID() ).ToFColor( true );
				RailroadDebugDisplay::DrawTrack( *Track, Color, Color );
			}
		}
	}
}

void AKRRailroadSubsystem::DrawDebugReservations() const
{
	using namespace RailroadDebugDisplay;
	for( const TPair<int32, FTrackGraph>& Graph : mTrackGraphs )
	{
		for( AKRBuildableRailroadTrack* const Track : Graph.Value.Tracks )
		{
			// The track holds its block weakly. The pinned pointer keeps the block alive until its
			// reservations are drawn.
			const TSharedPtr<FKRRailroadSignalBlock> Block = Track->GetSignalBlock().Pin();
			const auto DrawReservations = [ & ]( const TArray<FKRRailroadSignalBlock::FReservationPtr>& reservations, bool areApproved )
			{
				for( const FKRRailroadSignalBlock::FReservationPtr& Reservation : reservations )
				{
					// An exclusive reservation takes the whole block and marks each of its tracks.
					// A path reservation marks only the tracks on its path, so the rest of the
					// block stays unmarked.
					if( !Reservation->IsPathReservation || Reservation->Tracks().Contains( Track ) )
					{
						const FColor Color = Reservation->IsPathReservation ? FColor::Cyan : FColor::Yellow;
						DrawTrack( *Track, Color, areApproved ? Color : FColor::White );
					}
				}
			};
			if( Block )
			{
				// The marks do not exclude each other: a track in an occupied block is drawn in
				// red and then again for each reservation that applies to it.
				if( Block->IsOccupied() )
				{
					DrawTrack( *Track, FColor::Red, FColor::Red );
				}
				DrawReservations( Block->mApprovedReservations, true );
				DrawReservations( Block->mQueuedReservations, false );
			}
		}
	}
}
