/*
 * Draws the debug categories that are switched on onto the HUD's debug canvas. ShowDebugInfo
 * builds one FDebugPage per call and goes through the categories in a fixed order, drawing
 * subsystems, actors or components through it. They share one pair of text positions, so each
 * block continues where the one before ended. Categories that stand alone suppress the engine's
 * own text, which otherwise follows at the end.
 */
#include "UI/KRHUD.h"

#include "AkAudioDevice.h"
#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildableWire.h"
#include "DisplayDebugHelpers.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "KRLogCategories.h"
#include "Map/KRMapManager.h"
#include "Pipes/KRPipeSubsystem.h"
#include "Power/KRCircuitSubsystem.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"
#include "Progression/KRResourceSinkSubsystem.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Rendering/PoolRoot.h"
#include "Tests/KRTestManager.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "World/KRRadioactivitySubsystem.h"
#include "World/KRTimeSubsystem.h"

namespace
{
	/** What one frame of the debug display draws on. */
	struct FDebugPage
	{
		UWorld* World;
		UCanvas* Canvas;
		FDebugDisplayInfo Info;
		// The two positions are references to the caller's values, so what is drawn here also
		// moves the text that the engine adds afterwards.
		float& YL;
		float& YPos;

		bool IsAnyOn( std::initializer_list<const TCHAR*> categories ) const
		{
			for( const TCHAR* const Category : categories )
			{
				if( Info.IsDisplayOn( Category ) )
				{
					return true;
				}
			}
			return false;
		}

		void Draw( AActor& actor ) { actor.DisplayDebug( Canvas, Info, YL, YPos ); }

		/** Draws a subsystem if one of the categories is on. Returns whether it has drawn; a missing subsystem is logged. */
		template<class T> bool DrawSubsystem( std::initializer_list<const TCHAR*> categories, const TCHAR* name )
		{
			// The categories are tested first, so a missing subsystem is logged only while
			// somebody asks for it.
			if( !IsAnyOn( categories ) )
			{
				return false;
			}
			T* const Subsystem = T::Get( World );
			if( !Subsystem )
			{
				UE_LOG( LogGame, Warning, TEXT( "ShowDebugInfo cannot display anything, no %s found." ), name );
				return false;
			}
			Draw( *Subsystem );
			return true;
		}

		template<class T> void DrawAllActors()
		{
			// The iterator also yields actors of classes derived from T.
			for( TActorIterator<T> It( World ); It; ++It )
			{
				Draw( **It );
			}
		}

		// Wires draw themselves, while other actors draw through their power info components.
		// Power connections are drawn for both. This walks all actors in the world, so its cost
		// grows with the level.
		void DrawPower()
		{
			for( TActorIterator<AActor> It( World ); It; ++It )
			{
				if( It->IsA<AKRBuildableWire>() )
				{
					Draw( **It );
				}
				else
				{
					// The false leaves out components of child actors; the loop reaches those
					// actors by itself.
					It->ForEachComponent<UKRPowerInfoComponent>(
						false, [ this ]( const UKRPowerInfoComponent* info ) { info->DisplayDebug( Canvas, Info, YL, YPos ); } );
				}
				It->ForEachComponent<UKRPowerConnectionComponent>(
					false, [ this ]( const UKRPowerConnectionComponent* connection ) { connection->DisplayDebug( Canvas, Info, YL, YPos ); } );
			}
		}
	};
}

void AKRHUD::ShowDebugInfo( float& YL, float& YPos )
{
	// Without a canvas or a chosen category there is nothing to add to the engine's output.
	if( !DebugCanvas || DebugDisplay.IsEmpty() )
	{
		Super::ShowDebugInfo( YL, YPos );
		return;
	}
	// The values must follow the order of the members of FDebugPage.
	FDebugPage Page{ GetWorld(), DebugCanvas, FDebugDisplayInfo( DebugDisplay, ToggledDebugCategories ), YL, YPos };

	// Some categories stand alone. The others come together with the engine's text about the view target.
	bool StandsAlone = Page.DrawSubsystem<AKRPipeSubsystem>(
		{ TEXT( "PipeNetworks" ), TEXT( "PipeProbing" ), TEXT( "PipeDetails" ), TEXT( "PipePressure" ), TEXT( "PipePressureGroups" ),
			TEXT( "PipeDeltaPressure" ), TEXT( "PipeFlow" ), TEXT( "PipeMoveToOverfillRatio" ) },
		TEXT( "pipe subsystem" ) );
	// The operator |= evaluates its right side even when the flag is already true, so several
	// categories can draw in one frame. With a short-circuiting || the later ones would be
	// skipped.
	StandsAlone |= Page.DrawSubsystem<AKRCircuitSubsystem>( { TEXT( "Circuits" ) }, TEXT( "circuit subsystem" ) );
	// Power leaves the flag alone, so the engine's text still follows, as it does for Pooler,
	// BlueprintProxy, TestManager and TimeOfDay.
	if( Page.IsAnyOn( { TEXT( "Power" ) } ) )
	{
		Page.DrawPower();
	}
	StandsAlone |= Page.DrawSubsystem<AKRRailroadSubsystem>( { TEXT( "Trains" ), TEXT( "TrainCouplers" ), TEXT( "Tracks" ), TEXT( "Stations" ),
																 TEXT( "TrainSignals" ), TEXT( "TrainScheduler" ), TEXT( "TrainReservations" ) },
		TEXT( "railroad subsystem" ) );
	StandsAlone |= Page.DrawSubsystem<AKRBuildableSubsystem>( { TEXT( "Factory" ), TEXT( "FactoryConnections" ) }, TEXT( "buildable subsystem" ) );
	StandsAlone |= Page.DrawSubsystem<AKRRadioactivitySubsystem>( { TEXT( "Radiation" ), TEXT( "RadiationSpheres" ) }, TEXT( "radioactivity subsystem" ) );
	StandsAlone |= Page.DrawSubsystem<AKRResourceSinkSubsystem>( { TEXT( "ResourceSink" ) }, TEXT( "resource sink subsystem" ) );

	// The flag beside each name is handed to the audio device and tells the two displays apart.
	// With both on, both are drawn.
	const TPair<const TCHAR*, bool> AudioCategories[] = { { TEXT( "AkAudioSources" ), false }, { TEXT( "AkAudioSourceAttenuations" ), true } };
	for( const TPair<const TCHAR*, bool>& Category : AudioCategories )
	{
		if( Page.IsAnyOn( { Category.Key } ) )
		{
			FAkAudioDevice::DisplayDebug( GetWorld(), DebugCanvas, Category.Value );
			StandsAlone = true;
		}
	}

	if( Page.IsAnyOn( { TEXT( "Pooler" ) } ) )
	{
		Page.DrawAllActors<APoolRoot>();
	}
	if( Page.IsAnyOn( { TEXT( "SelfDriving" ) } ) )
	{
		Page.DrawAllActors<AKRWheeledVehicle>();
		// Stands alone even when the world has no such vehicle, unlike a subsystem, which has to
		// be found first.
		StandsAlone = true;
	}
	// The outer test makes these categories stand alone even if the map manager is missing and
	// DrawSubsystem returns false.
	if( Page.IsAnyOn( { TEXT( "MapMarkers" ), TEXT( "FogOfWar" ) } ) )
	{
		Page.DrawSubsystem<AKRMapManager>( { TEXT( "MapMarkers" ), TEXT( "FogOfWar" ) }, TEXT( "map manager" ) );
		StandsAlone = true;
	}
	if( Page.IsAnyOn( { TEXT( "BlueprintProxy" ) } ) )
	{
		Page.DrawAllActors<AKRBlueprintProxy>();
	}
	// A missing test manager is passed over without a log entry, and so is a missing time of day
	// subsystem below.
	if( AKRTestManager* const TestManager = AKRTestManager::Get( GetWorld() ); TestManager && Page.IsAnyOn( { TEXT( "TestManager" ) } ) )
	{
		Page.Draw( *TestManager );
	}
	if( AKRTimeOfDaySubsystem* const TimeOfDay = AKRTimeOfDaySubsystem::Get( GetWorld() ); TimeOfDay && Page.IsAnyOn( { TEXT( "TimeOfDay" ) } ) )
	{
		Page.Draw( *TimeOfDay );
	}
	StandsAlone |= Page.DrawSubsystem<AKRCentralStorageSubsystem>( { TEXT( "CentralStorage" ) }, TEXT( "central storage subsystem" ) );

	// Comes last, when the flag has its final value and the positions lie below what was drawn.
	if( !StandsAlone )
	{
		Super::ShowDebugInfo( YL, YPos );
	}
}
