/*
 * Carries out on the server what players ask of stations, trains, trucks, portals and drone ports.
 * A call does not name the object it changes: GetAtHand finds it from what the player drives or
 * has open in a window. Values that do come from the client, such as names, indices, rules and
 * link targets, are checked first, and a request that does not fit is dropped without an answer.
 */
#include "TransportCalls.h"

#include "Buildables/KRBuildableCircuitSwitch.h"
#include "Buildables/KRBuildableDockingStation.h"
#include "Buildables/KRBuildableDroneStation.h"
#include "Buildables/KRBuildablePortalBase.h"
#include "Buildables/KRBuildableRailroadStation.h"
#include "Buildables/KRBuildableTrainPlatformCargo.h"
#include "Character/KRCharacterPlayer.h"
#include "Drones/KRDroneStationInfo.h"
#include "Drones/KRDroneSubsystem.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "WheeledVehicles/KRDockingStationInfo.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WindowCalls.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( TransportCalls )

void UTransportCalls::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The field is sent only with the first replication of this object, and later changes to it
	// are not.
	DOREPLIFETIME_CONDITION( UTransportCalls, mForceNetField_UTransportCalls, COND_InitialOnly );
}

// Finds an object of the wanted type that the player is dealing with, the driven vehicle first and
// then the actor in use in a window. Returns null for a missing or dead character, or when neither
// is of that type, so callers can try one type after another.
template<class T> T* UTransportCalls::GetAtHand() const
{
	const AKRCharacterPlayer* const Character = GetOwnerPlayerCharacter();
	if( !IsValid( Character ) || !Character->IsAliveAndWell() )
	{
		return nullptr;
	}
	if( T* const Driven = Cast<T>( static_cast<AActor*>( Character->GetDrivenVehicle() ) ); IsValid( Driven ) )
	{
		return Driven;
	}
	const UWindowCalls* const Windows = GetOwnerPlayerController()->GetRemoteCallObjectOfClass<UWindowCalls>();
	return Windows ? Cast<T>( Windows->GetActorInUse() ) : nullptr;
}

AKRTrain* UTransportCalls::GetTrainAtHand() const
{
	// The vehicle may be driven or merely open in a window, so a train at hand does not mean that
	// the player drives it. Server_Dock checks that separately.
	const AKRRailroadVehicle* const Vehicle = GetAtHand<AKRRailroadVehicle>();
	return Vehicle && IsValid( Vehicle->GetTrain() ) ? Vehicle->GetTrain() : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Names

void UTransportCalls::Server_SetName_Implementation( const FString& name )
{
	// A name that is too long is refused whole, not shortened.
	if( name.Len() > MaxNameLength )
	{
		return;
	}
	// The first type that matches wins. A player driving a train with a station window open would
	// rename the station, as stations are tried before trains.
	if( AKRBuildablePortalBase* const Portal = GetAtHand<AKRBuildablePortalBase>() )
	{
		Portal->SetPortalName( FText::AsCultureInvariant( name ) );
	}
	else if( const AKRBuildableDockingStation* const TruckStation = GetAtHand<AKRBuildableDockingStation>() )
	{
		IKRBuildingTagInterface::Execute_SetBuildingTag( TruckStation->GetInfo(), name );
	}
	else if( const AKRBuildableDroneStation* const Port = GetAtHand<AKRBuildableDroneStation>() )
	{
		AKRDroneSubsystem* const Drones = AKRDroneSubsystem::Get( GetWorld() );
		// A name already taken leaves the port with its old one. Train stations below follow the
		// same rule.
		if( Drones->IsStationNameAvailable( name ) )
		{
			Drones->SetStationName( Port->GetInfo(), name );
		}
	}
	else if( const AKRBuildableRailroadStation* const TrainStation = GetAtHand<AKRBuildableRailroadStation>() )
	{
		if( AKRRailroadSubsystem::Get( GetWorld() )->IsStationNameAvailable( name ) )
		{
			TrainStation->GetStationIdentifier()->SetStationName( FText::AsCultureInvariant( name ) );
		}
	}
	else if( AKRTrain* const Train = GetTrainAtHand() )
	{
		Train->SetTrainName( FText::AsCultureInvariant( name ) );
	}
	else if( AKRBuildableCircuitSwitch* const Switch = GetAtHand<AKRBuildableCircuitSwitch>() )
	{
		// An empty name also switches the tag off.
		IKRBuildingTagInterface::Execute_SetHasBuildingTag( Switch, !name.IsEmpty() );
		IKRBuildingTagInterface::Execute_SetBuildingTag( Switch, name );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Loading and docking

void UTransportCalls::Server_SetLoadMode_Implementation( bool isInLoadMode )
{
	if( AKRBuildableDockingStation* const Station = GetAtHand<AKRBuildableDockingStation>() )
	{
		Station->SetIsInLoadMode( isInLoadMode );
	}
	else if( AKRBuildableTrainPlatformCargo* const Platform = GetAtHand<AKRBuildableTrainPlatformCargo>() )
	{
		Platform->SetIsInLoadMode( isInLoadMode );
	}
}

void UTransportCalls::Server_Dock_Implementation()
{
	if( AKRWheeledVehicle* const Truck = GetAtHand<AKRWheeledVehicle>() )
	{
		Truck->DockToRefuelingStation();
		return;
	}
	// A train that drives itself docks by itself, and is also ready to while it waits to leave.
	AKRTrain* const Train = GetTrainAtHand();
	// Only the player in the master vehicle of the train may dock it; an open window is not
	// enough. The character needs no null check, because a train was found through it.
	const bool IsDriver = Train && Train->GetMultipleUnitMaster() && Train->GetMultipleUnitMaster() == GetOwnerPlayerCharacter()->GetDrivenVehicle();
	if( IsDriver && !Train->IsInputDisabled() && Train->GetDockingState() == ETrainDockingState::TDS_ReadyToDock )
	{
		Train->Dock();
	}
}

void UTransportCalls::Server_CancelDocking_Implementation()
{
	// Cancelling, unlike docking, does not require the player to drive. The train is tried before
	// the platform.
	if( AKRTrain* const Train = GetTrainAtHand() )
	{
		Train->CancelDockingSequence();
	}
	else if( AKRBuildableTrainPlatform* const Platform = GetAtHand<AKRBuildableTrainPlatform>() )
	{
		Platform->CancelDockingSequence();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Links

void UTransportCalls::Server_LinkPortal_Implementation( AKRBuildablePortalBase* otherPortal )
{
	AKRBuildablePortalBase* const Portal = GetAtHand<AKRBuildablePortalBase>();
	// Null is a valid request here and means unlinking. A given portal must be in play and
	// available for a link.
	if( !Portal || ( otherPortal && ( !IsInPlay( otherPortal ) || Portal->CanLinkToPortal( otherPortal ) != EKRPortalLinkCandidateState::Available ) ) )
	{
		return;
	}
	// Asking for the portal that is already linked changes nothing, which avoids breaking and
	// rebuilding the same link.
	if( !otherPortal || otherPortal != Portal->GetLinkedPortal() )
	{
		Portal->DisconnectLinkedPortal();
		Portal->MakeLinkToPortal( otherPortal );
	}
}

void UTransportCalls::Server_PairPort_Implementation( AKRDroneStationInfo* otherPort )
{
	const AKRBuildableDroneStation* const Port = GetAtHand<AKRBuildableDroneStation>();
	// A port cannot be paired with itself. Null is passed on, while another port must still have a
	// station in play.
	if( Port && otherPort != Port->GetInfo() && ( !otherPort || ( IsValid( otherPort ) && IsInPlay( otherPort->GetStation() ) ) ) )
	{
		Port->GetInfo()->PairStation( otherPort );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The time table

bool UTransportCalls::IsOffered( const FTrainDockingRuleSet& rules )
{
	// Both limits of the duration are included, and a NaN fails the comparisons. The definition is
	// checked by its order in the enum, so a value added behind the fully load and unload one
	// would be refused.
	return rules.DockingDefinition <= ETrainDockingDefinition::TDD_FullyLoadUnload && rules.DockForDuration >= 0.f
		&& rules.DockForDuration <= MaxDockingDuration && rules.LoadFilterDescriptors.Num() <= MaxItemsInFilter
		&& rules.UnloadFilterDescriptors.Num() <= MaxItemsInFilter;
}

void UTransportCalls::Server_AddStop_Implementation( int32 index, const FTimeTableStop& stop )
{
	AKRTrain* const Train = GetTrainAtHand();
	if( Train && IsValid( stop.Station ) && IsInPlay( stop.Station->GetStation() ) && IsOffered( stop.DockingRuleSet ) )
	{
		// The other time table calls require an existing table. This one asks for a new one, so
		// that a train without any can get its first stop.
		AKRRailroadTimeTable& TimeTable = *Train->NewTimeTable();
		// With stop 2 as the current one, a stop added at 1 pushes it to 3, so the current index
		// must follow. A stop added at 2 leaves the index alone.
		if( TimeTable.AddStop( index, stop ) && index < TimeTable.GetCurrentStop() )
		{
			TimeTable.IncrementCurrentStop(); // It has moved behind the new one.
		}
	}
}

void UTransportCalls::Server_RemoveStop_Implementation( int32 index )
{
	const AKRTrain* const Train = GetTrainAtHand();
	TArray<FTimeTableStop> Stops;
	if( Train && Train->HasTimeTable() )
	{
		Train->GetTimeTable()->GetStops( Stops );
	}
	// The list stays empty without a train or a time table, so this check covers those cases as
	// well as a negative or too large index.
	if( Stops.IsValidIndex( index ) )
	{
		// Without its station, the stop is purged like that of a demolished one, and the train keeps heading for the right stop.
		Stops[ index ].Station = nullptr;
		Train->GetTimeTable()->SetStops( Stops );
		Train->GetTimeTable()->PurgeInvalidStops();
	}
}

void UTransportCalls::Server_SetStopRules_Implementation( int32 index, const FTrainDockingRuleSet& rules )
{
	const AKRTrain* const Train = GetTrainAtHand();
	TArray<FTimeTableStop> Stops;
	if( Train && Train->HasTimeTable() )
	{
		Train->GetTimeTable()->GetStops( Stops );
	}
	if( Stops.IsValidIndex( index ) && IsOffered( rules ) )
	{
		// Stops is a copy, so the change takes effect only when the list is set again. The station
		// of the stop is kept.
		Stops[ index ].DockingRuleSet = rules;
		Train->GetTimeTable()->SetStops( Stops );
	}
}

void UTransportCalls::Server_SetCurrentStop_Implementation( int32 index )
{
	const AKRTrain* const Train = GetTrainAtHand();
	// The index is checked by the time table itself, as no copy of the stops is needed.
	if( Train && Train->HasTimeTable() && Train->GetTimeTable()->IsValidStop( index ) )
	{
		Train->GetTimeTable()->SetCurrentStop( index );
	}
}

void UTransportCalls::Server_SetSelfDriving_Implementation( bool isSelfDriving )
{
	if( AKRTrain* const Train = GetTrainAtHand() )
	{
		Train->SetSelfDrivingEnabled( isSelfDriving );
	}
}
