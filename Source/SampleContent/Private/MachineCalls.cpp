/*
 * Applies the settings that players choose in building windows, on the server. The requests name
 * no building: GetOpen looks up the actor that the player's UWindowCalls has in use and casts it
 * to the type that the request needs, so a request for another kind of building does nothing.
 * Numbers are then checked or clamped before they reach the building. Where one request serves two
 * kinds of building, such as lamp and control panel, the kinds are tried in turn.
 */
#include "MachineCalls.h"

#include "Algo/AllOf.h"
#include "Buildables/KRBuildableCheatFluidSink.h"
#include "Buildables/KRBuildableCheatFluidSpawner.h"
#include "Buildables/KRBuildableCheatItemSpawner.h"
#include "Buildables/KRBuildableLightSource.h"
#include "Buildables/KRBuildableLightsControlPanel.h"
#include "Buildables/KRBuildablePipeHyperJunction.h"
#include "Buildables/KRBuildablePipelinePump.h"
#include "Buildables/KRBuildablePriorityPowerSwitch.h"
#include "KRGameState.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRFluidIntegrantInterface.h"
#include "Pipes/KRPipeSubsystem.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Resources/KRItemDescriptor.h"
#include "WindowCalls.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( MachineCalls )

void UMachineCalls::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( UMachineCalls, mForceNetField_UMachineCalls, COND_InitialOnly );
}

// Gives null if there is no controller, no UWindowCalls, no actor in use or one of another type,
// so callers need a single test. The window must therefore have begun its use before a setting can
// take effect.
template<class T> T* UMachineCalls::GetOpen() const
{
	const AKRPlayerController* const Player = GetOwnerPlayerController();
	const UWindowCalls* const Windows = Player ? Player->GetRemoteCallObjectOfClass<UWindowCalls>() : nullptr;
	return Windows ? Cast<T>( Windows->GetActorInUse() ) : nullptr;
}

void UMachineCalls::Server_SetStandby_Implementation( bool isOnStandby )
{
	if( AKRBuildableFactory* const Machine = GetOpen<AKRBuildableFactory>() )
	{
		Machine->SetIsProductionPaused( isOnStandby );
	}
}

void UMachineCalls::Server_SetProductionBoost_Implementation( float boost )
{
	AKRBuildableFactory* const Machine = GetOpen<AKRBuildableFactory>();
	// NaN and infinity are refused here, and the boost must be available both on this machine and
	// through the player's unlocks.
	if( Machine && Machine->CanChangeProductionBoost() && FMath::IsFinite( boost )
		&& AKRUnlockSubsystem::Get( GetWorld() )->GetIsBuildingProductionBoostUnlocked() )
	{
		Machine->SetPendingProductionBoost( boost );
	}
}

void UMachineCalls::Server_SetPriority_Implementation( int32 priority )
{
	if( AKRBuildablePriorityPowerSwitch* const Switch = GetOpen<AKRBuildablePriorityPowerSwitch>() )
	{
		// Values outside the range are pulled to its ends: -3 becomes 0, and MaxPriority + 1
		// becomes MaxPriority.
		Switch->SetPriority( FMath::Clamp( priority, 0, MaxPriority ) );
	}
}

void UMachineCalls::Server_SetSortRules_Implementation( const TArray<FSplitterSortRule>& rules )
{
	AKRBuildableSplitterSmart* const Sorter = GetOpen<AKRBuildableSplitterSmart>();
	const auto IsComplete = []( const FSplitterSortRule& rule ) { return rule.ItemClass && rule.OutputIndex >= 0; };
	// The rules are taken all together or not at all: a single one without an item or with a
	// negative output leaves the sorter as it was. An empty list passes, because AllOf is true for
	// no elements, and so it replaces the old rules with none.
	if( Sorter && rules.Num() <= Sorter->GetMaxNumSortRules() && Algo::AllOf( rules, IsComplete ) )
	{
		Sorter->SetSortRules( rules );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Pipes and tubes

void UMachineCalls::Server_SetFlowLimit_Implementation( float rate )
{
	AKRBuildablePipelinePump* const Valve = GetOpen<AKRBuildablePipelinePump>();
	if( Valve && FMath::IsFinite( rate ) )
	{
		Valve->SetUserFlowLimit( rate );
	}
}

void UMachineCalls::Server_FlushPipes_Implementation( bool isWholeNetwork )
{
	AActor* const Part = GetOpen<AActor>();
	// The interface is not an actor class, so the part is fetched as a plain actor and the cast
	// only tests it. Both flush calls take the actor itself.
	if( Cast<IKRFluidIntegrantInterface>( Part ) )
	{
		AKRPipeSubsystem* const Pipes = AKRPipeSubsystem::Get( GetWorld() );
		isWholeNetwork ? Pipes->FlushPipeNetworkFromIntegrant( Part ) : Pipes->FlushIntegrant( Part );
	}
}

void UMachineCalls::Server_SetDefaultExit_Implementation( int32 index )
{
	AKRBuildablePipeHyperJunction* const Fork = GetOpen<AKRBuildablePipeHyperJunction>();
	// This is a copy, so each changed entry has to be handed back through UpdateConnectionInfo.
	// Without a fork it is empty, and the loop that uses Fork is not entered.
	TArray<FKRPipeHyperJunctionConnectionInfo> Exits = Fork ? Fork->GetConnectionInfoList() : TArray<FKRPipeHyperJunctionConnectionInfo>();
	// An index outside the list ends the loop before its first pass, and the present default
	// stays. Otherwise every exit is rewritten: index 1 of three gives false, true, false, which
	// leaves exactly one default.
	for( int32 Exit = 0; Exit < Exits.Num() && Exits.IsValidIndex( index ); ++Exit )
	{
		Exits[ Exit ].bDefaultRoute = Exit == index;
		Fork->UpdateConnectionInfo( Exits[ Exit ] );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Lights

void UMachineCalls::Server_SwitchLight_Implementation( bool isEnabled )
{
	if( AKRBuildableLightSource* const Lamp = GetOpen<AKRBuildableLightSource>() )
	{
		Lamp->SetLightEnabled( isEnabled );
	}
	else if( AKRBuildableLightsControlPanel* const Desk = GetOpen<AKRBuildableLightsControlPanel>() )
	{
		Desk->SetLightEnabled( isEnabled );
		// Besides the panel's own state, each lamp under its control is switched directly.
		for( AKRBuildable* const Each : Desk->GetControlledBuildables( AKRBuildableLightSource::StaticClass() ) )
		{
			CastChecked<AKRBuildableLightSource>( Each )->SetLightEnabled( isEnabled );
		}
	}
}

void UMachineCalls::Server_SetLight_Implementation( const FLightSourceControlData& data )
{
	// Comparisons with NaN are false, so clamping it would give no meaningful brightness. The
	// whole request is dropped, and the light keeps its settings.
	if( !FMath::IsFinite( data.Intensity ) )
	{
		return;
	}
	FLightSourceControlData Data = data;
	Data.Intensity = FMath::Clamp( data.Intensity, 0.f, MaxLightIntensity );
	if( AKRBuildableLightSource* const Lamp = GetOpen<AKRBuildableLightSource>() )
	{
		Lamp->SetLightControlData( Data );
	}
	else if( AKRBuildableLightsControlPanel* const Desk = GetOpen<AKRBuildableLightsControlPanel>() )
	{
		Desk->SetLightDataOnControlledLights( Data );
	}
}

void UMachineCalls::Server_MixLightColor_Implementation( uint8 index, FLinearColor color )
{
	// NaN fails both comparisons and needs no test of its own. A colour out of range is refused,
	// not clamped: a red of 1.2 drops the whole request.
	const auto IsShare = []( float value ) { return value >= 0.f && value <= 1.f; };
	const bool IsOffered = IsShare( color.R ) && IsShare( color.G ) && IsShare( color.B );
	// The colour slot is kept by the game state and not by the open building. GetOpen serves only
	// to make sure that the player has a lamp or a panel in use.
	if( IsOffered && ( GetOpen<AKRBuildableLightSource>() || GetOpen<AKRBuildableLightsControlPanel>() ) )
	{
		AKRGameState::Get( GetWorld() )->Server_SetBuildableLightColorSlot( index, color ); // No client owns the game state.
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Creative buildings

void UMachineCalls::Server_SetSupply_Implementation( TSubclassOf<UKRItemDescriptor> itemClass, float rate )
{
	const bool IsItem = itemClass && !itemClass->HasAnyClassFlags( CLASS_Abstract );
	// A null or abstract class is given RF_INVALID, which matches neither branch below. GetForm is
	// thus asked only about concrete item classes.
	const EResourceForm Form = IsItem ? UKRItemDescriptor::GetForm( itemClass ) : EResourceForm::RF_INVALID;
	if( !FMath::IsFinite( rate ) )
	{
		return;
	}
	const float Rate = FMath::Clamp( rate, 0.f, MaxSupplyRate );
	// The form must suit the building: solids for the item spawner, liquids and gases for the
	// fluid spawner. On a mismatch, the rate stays unchanged too.
	if( AKRBuildableCheatItemSpawner* const Crate = GetOpen<AKRBuildableCheatItemSpawner>(); Crate && Form == EResourceForm::RF_SOLID )
	{
		Crate->SetItemDescriptor( itemClass );
		Crate->SetItemRateLimit( Rate );
	}
	AKRBuildableCheatFluidSpawner* const Spring = GetOpen<AKRBuildableCheatFluidSpawner>();
	if( Spring && ( Form == EResourceForm::RF_LIQUID || Form == EResourceForm::RF_GAS ) )
	{
		Spring->SetResourceType( itemClass );
		Spring->SetSpawnRate( Rate );
	}
}

void UMachineCalls::Server_SetDrain_Implementation( float rate, float minimumContent )
{
	AKRBuildableCheatFluidSink* const Drain = GetOpen<AKRBuildableCheatFluidSink>();
	if( Drain && FMath::IsFinite( rate ) && FMath::IsFinite( minimumContent ) )
	{
		Drain->SetSinkRate( FMath::Clamp( rate, 0.f, MaxSupplyRate ) );
		// The upper limit comes from the drain itself: with a maximum content of 400, a request
		// for 500 sets 400.
		Drain->SetMinimumContent( FMath::Clamp( minimumContent, 0.f, Drain->GetMaxContent() ) );
	}
}

void UMachineCalls::Server_SetPressure_Implementation( float pressure )
{
	if( !FMath::IsFinite( pressure ) )
	{
		return;
	}
	// One request serves both ends of a pipe: the spawner takes the value as its pressure, the
	// sink as its minimum pressure.
	const float Pressure = FMath::Clamp( pressure, 0.f, MaxPressure );
	if( AKRBuildableCheatFluidSpawner* const Spring = GetOpen<AKRBuildableCheatFluidSpawner>() )
	{
		Spring->SetPressure( Pressure );
	}
	else if( AKRBuildableCheatFluidSink* const Drain = GetOpen<AKRBuildableCheatFluidSink>() )
	{
		Drain->SetMinimumPressure( Pressure );
	}
}

void UMachineCalls::Server_SetFlowing_Implementation( bool isFlowing )
{
	if( AKRBuildableCheatFluidSpawner* const Spring = GetOpen<AKRBuildableCheatFluidSpawner>() )
	{
		Spring->SetEnabled( isFlowing );
	}
	else if( AKRBuildableCheatFluidSink* const Drain = GetOpen<AKRBuildableCheatFluidSink>() )
	{
		Drain->SetEnabled( isFlowing );
	}
}
