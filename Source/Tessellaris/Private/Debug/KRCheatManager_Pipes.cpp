/*
 * Fills, empties, tunes and reports on the fluid boxes of the pipe networks, and controls the
 * debug output for them. Most cheats walk over the pipe networks of the world and from there over
 * the integrants, each of which gives access to its fluid box. Changes made through
 * ChangeFluidBoxes also mark the network for a full rebuild, while filling and emptying write the
 * content alone. Pressure loss and the overfill share used for pressure are static values of
 * FFluidBox, so one write counts for all boxes. The display cheats pick a single integrant through
 * the player and hand it, or its network id, to the pipe subsystem.
 */
#include "Algo/MinElement.h"
#include "Character/KRCharacterPlayer.h"
#include "Debug/KRCheatManager.h"
#include "EngineUtils.h"
#include "Factory/KRFactoryTickSettings.h"
#include "KRLogCategories.h"
#include "Pipes/KRFluidIntegrantInterface.h"
#include "Pipes/KRPipeNetwork.h"
#include "Pipes/KRPipeSubsystem.h"

namespace
{
	// Expects each integrant of the network to be non-null and to have a fluid box, as both are
	// dereferenced at once. The function reference does not own its callable, so it must not be
	// kept beyond this call.
	void ForEachFluidBox( const AKRPipeNetwork& network, TFunctionRef<void( IKRFluidIntegrantInterface& integrant, FFluidBox& box )> function )
	{
		for( IKRFluidIntegrantInterface* const Integrant : network.GetFluidIntegrants() )
		{
			function( *Integrant, *Integrant->GetFluidBox() );
		}
	}

	/** Changes all fluid boxes of the world, and lets their networks rebuild themselves. */
	void ChangeFluidBoxes( UWorld* world, TFunctionRef<void( IKRFluidIntegrantInterface& integrant, FFluidBox& box )> change )
	{
		for( AKRPipeNetwork* const Network : TActorRange<AKRPipeNetwork>( world ) )
		{
			ForEachFluidBox( *Network, change );
			// Marked once per network, after all its boxes have been visited, and also when the
			// callback left each of them unchanged.
			Network->MarkForFullRebuild();
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Filling and emptying

void UKRCheatManager::Server_Pipe_FillFirstInEachNetwork_Implementation()
{
	for( const AKRPipeNetwork* const Network : TActorRange<AKRPipeNetwork>( GetWorld() ) )
	{
		if( IKRFluidIntegrantInterface* const Integrant = Network->GetFirstFluidIntegrant() )
		{
			// The amount comes from GetMaxContentWithOverfill and not from MaxContent, so the
			// overfill that the box allows is included. The other boxes of the network are not
			// touched.
			Integrant->GetFluidBox()->Content = Integrant->GetFluidBox()->GetMaxContentWithOverfill();
		}
	}
}

void UKRCheatManager::Server_Pipe_EmptyAll_Implementation()
{
	for( const AKRPipeNetwork* const Network : TActorRange<AKRPipeNetwork>( GetWorld() ) )
	{
		// Sets nothing but the content and marks no rebuild. Server_Pipe_ResetAll is the stronger
		// variant, which flushes the boxes and rebuilds the networks.
		ForEachFluidBox( *Network, []( IKRFluidIntegrantInterface&, FFluidBox& box ) { box.Content = 0.f; } );
	}
}

void UKRCheatManager::Server_Pipe_ResetAll_Implementation()
{
	ChangeFluidBoxes( GetWorld(), []( IKRFluidIntegrantInterface&, FFluidBox& box ) { box.Flush(); } );
}

// ---------------------------------------------------------------------------------------------------------------------
// Tuning

void UKRCheatManager::Pipe_TweakMaximumFlow( float rate )
{
	// NaN and infinity are rejected because they would spread through later flow calculations.
	// Zero is accepted.
	if( FMath::IsFinite( rate ) && rate >= 0.f )
	{
		ChangeFluidBoxes( GetWorld(), [ rate ]( IKRFluidIntegrantInterface&, FFluidBox& box ) { box.FlowLimit = rate; } );
	}
}

void UKRCheatManager::Pipe_TweakPressureLoss( float pressureLoss )
{
	if( FMath::IsFinite( pressureLoss ) )
	{
		// This is one value for all boxes, so no network has to be visited, and none is marked for
		// a rebuild.
		FFluidBox::PRESSURE_LOSS = pressureLoss;
	}
}

void UKRCheatManager::Pipe_TweakOverfill( float maxOverfillPct, float maxOverfillForPressure )
{
	// Some buildings give their fluid boxes an overfill of at most this much, which stays as it is. All other boxes are tuned, and never get so low a
	// value, so that the next call can still tell them apart.
	constexpr float LeastTunedPct = 0.1f;
	// Both numbers are checked before either is written, so that one bad argument does not leave
	// the tuning half applied.
	if( !FMath::IsFinite( maxOverfillPct ) || !FMath::IsFinite( maxOverfillForPressure ) )
	{
		return;
	}
	FFluidBox::OVERFILL_USED_FOR_PRESSURE_PCT = maxOverfillForPressure;
	// The small margin is needed because the test below is strict. A request of 0.05 becomes
	// 0.1001, which the next call still recognizes as tuned; a request of 0.5 stays 0.5.
	const float NewPct = FMath::Max( maxOverfillPct, LeastTunedPct + 0.0001f );
	ChangeFluidBoxes( GetWorld(),
		[ NewPct ]( IKRFluidIntegrantInterface&, FFluidBox& box )
		{
			if( box.MaxOverfillPct > LeastTunedPct )
			{
				box.MaxOverfillPct = NewPct;
			}
		} );
}

void UKRCheatManager::Pipe_TweakMinimumMaxContent( float minimumMaxContent, bool keepRelativeContent )
{
	if( !FMath::IsFinite( minimumMaxContent ) )
	{
		return;
	}
	ChangeFluidBoxes( GetWorld(),
		[ & ]( IKRFluidIntegrantInterface& integrant, FFluidBox& box )
		{
			// Boxes are raised and never lowered: with a minimum of 5, a box of 8 stays and a box
			// of 2 becomes 5. The return skips just this box, and the loop goes on with the next
			// one.
			if( box.MaxContent >= minimumMaxContent )
			{
				return;
			}
			UE_LOG( LogCheatManager, Log, TEXT( "Content for '%s' updated from %.2f to %.2f m3." ), *GetPathNameSafe( integrant._getUObject() ), box.MaxContent,
				minimumMaxContent );
			if( keepRelativeContent )
			{
				// The fill must be read before MaxContent changes below. If GetFill gives 0.5 for
				// a box of 2 m3, raising it to 5 m3 sets the content to 2.5 m3. Without
				// keepRelativeContent the absolute amount stays.
				box.Content = box.GetFill() * minimumMaxContent;
			}
			box.MaxContent = minimumMaxContent;
		} );
}

void UKRCheatManager::Pipe_TweakGravity( float gravity )
{
	for( AKRPipeNetwork* const Network : TActorRange<AKRPipeNetwork>( GetWorld() ) )
	{
		// Gravity, friction, density and viscosity belong to the network and not to its boxes, so
		// these four cheats set them on each network that exists now.
		Network->SetGravity( gravity );
	}
}

void UKRCheatManager::Pipe_TweakFluidFriction( float fluidFriction )
{
	for( AKRPipeNetwork* const Network : TActorRange<AKRPipeNetwork>( GetWorld() ) )
	{
		Network->SetFluidFriction( fluidFriction );
	}
}

void UKRCheatManager::Pipe_TweakFluidDensity( float fluidDensity )
{
	for( AKRPipeNetwork* const Network : TActorRange<AKRPipeNetwork>( GetWorld() ) )
	{
		Network->SetFluidDensity( fluidDensity );
	}
}

void UKRCheatManager::Pipe_TweakFluidViscosity( float fluidViscosity )
{
	for( AKRPipeNetwork* const Network : TActorRange<AKRPipeNetwork>( GetWorld() ) )
	{
		Network->SetFluidViscosity( fluidViscosity );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Reports

void UKRCheatManager::Pipe_PrintTweakables()
{
	for( const AKRPipeNetwork* const Network : TActorRange<AKRPipeNetwork>( GetWorld() ) )
	{
		UE_LOG( LogCheatManager, Log, TEXT( "Network '%i': Gravity: %.2f, Friction: %.2f, Density: %.2f, Viscosity: %.2f" ), Network->GetPipeNetworkID(),
			Network->GetGravity(), Network->GetFluidFriction(), Network->GetFluidDensity(), Network->GetFluidViscosity() );
	}
	UE_LOG( LogCheatManager, Log, TEXT( "Global: Pressure loss: %.2f" ), FFluidBox::PRESSURE_LOSS );
}

void UKRCheatManager::Pipe_PrintMinSizes()
{
	for( const AKRPipeNetwork* const Network : TActorRange<AKRPipeNetwork>( GetWorld() ) )
	{
		// The search returns a pointer to the array element, or null if the network has no
		// integrants; such a network is skipped.
		IKRFluidIntegrantInterface* const* const Smallest = Algo::MinElementBy(
			Network->GetFluidIntegrants(), []( IKRFluidIntegrantInterface* integrant ) { return integrant->GetFluidBox()->MaxContent; } );
		if( !Smallest )
		{
			continue;
		}
		const FFluidBox& Box = *( *Smallest )->GetFluidBox();
		const FString Name = GetFullNameSafe( ( *Smallest )->_getUObject() );
		const float Overfill = Box.MaxContent * Box.MaxOverfillPct;
		// With a content of 2 m3 and an overfill of 0.5, the overfill is 1 m3. If 0.4 of it is
		// used for pressure, 0.6 m3 remain.
		const float OverfillWithoutPressure = ( 1.f - FFluidBox::OVERFILL_USED_FOR_PRESSURE_PCT ) * Overfill;
		// The most that can flow in the longest factory step: 10 m3/s over 0.1 s make 1 m3.
		const float ContentPerFrame = GetDefault<UKRFactoryTickSettings>()->mMaxFactoryDeltaTime * Box.FlowLimit;
		UE_LOG( LogCheatManager, Log,
			TEXT(
				"Maximum values for '%s', Content: %.2f m3, Overfill: %.2f m3, Overfill (Non Pressurized): %.2f m3, Flow: %.2f m3/s, Content per frame: %.2f m3" ),
			*Name, Box.MaxContent, Overfill, OverfillWithoutPressure, Box.FlowLimit, ContentPerFrame );
		// Warns if the flow of one longest step is larger than the overfill left without pressure,
		// as with 1 m3 against 0.6 m3.
		UE_CLOG( ContentPerFrame > OverfillWithoutPressure, LogCheatManager, Warning,
			TEXT( "Fluid integrant '%s', may not support maximum flow rate a lower delta times." ), *Name );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The debug display

void UKRCheatManager::Pipe_SetVerboseLoggingOnAimedFluidBox( bool enabled )
{
	if( IKRFluidIntegrantInterface* const Integrant = GetOuterPlayerAimedAtFluidInterface() )
	{
		Integrant->GetFluidBox()->bTraceFlow = enabled;
	}
}

void UKRCheatManager::Pipe_EnableProbingOnAimedIntegrant()
{
	IKRFluidIntegrantInterface* const Integrant = GetOuterPlayerAimedAtFluidInterface();
	AKRPipeSubsystem* const Pipes = AKRPipeSubsystem::Get( GetWorld() );
	if( Integrant && Pipes )
	{
		Pipes->Debug_AddProbedFluidIntegrant( Integrant );
	}
}

void UKRCheatManager::Pipe_DisableProbingOnAimedIntegrant()
{
	IKRFluidIntegrantInterface* const Integrant = GetOuterPlayerAimedAtFluidInterface();
	AKRPipeSubsystem* const Pipes = AKRPipeSubsystem::Get( GetWorld() );
	if( Integrant && Pipes )
	{
		Pipes->Debug_RemoveProbedFluidIntegrant( Integrant );
	}
}

void UKRCheatManager::Pipe_ClearProbingOnAllPipe()
{
	if( AKRPipeSubsystem* const Pipes = AKRPipeSubsystem::Get( GetWorld() ) )
	{
		Pipes->Debug_ClearProbedFluidIntegrants();
		UE_LOG( LogCheatManager, Log, TEXT( "Clearing all probes." ) );
	}
}

void UKRCheatManager::Pipe_AddSelectedNetworkToDisplayDebugList()
{
	const AKRCharacterPlayer* const Character = GetCharacter();
	// Unlike the probing cheats, this one takes the character's best usable actor and not the
	// aimed integrant. The cast gives null if that actor is no fluid integrant.
	IKRFluidIntegrantInterface* const Integrant = Character ? Cast<IKRFluidIntegrantInterface>( Character->GetBestUsableActor() ) : nullptr;
	const int32 NetworkID = Integrant ? Integrant->GetIntegrantNetworkID() : INDEX_NONE;
	AKRPipeSubsystem* const Pipes = AKRPipeSubsystem::Get( GetWorld() );
	// A missing character or integrant leaves the id at INDEX_NONE, which is -1, so this one test
	// covers those cases and also rejects the id 0.
	if( Pipes && NetworkID > 0 )
	{
		Pipes->Debug_AddToDisplayDebugList( NetworkID );
		UE_LOG( LogCheatManager, Log, TEXT( "Pipe network '%i' added to display debug list." ), NetworkID );
	}
}

void UKRCheatManager::Pipe_ClearDisplayDebugList()
{
	if( AKRPipeSubsystem* const Pipes = AKRPipeSubsystem::Get( GetWorld() ) )
	{
		Pipes->Debug_ClearDisplayDebugList();
	}
}
