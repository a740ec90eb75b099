/*
 * Carries a docking station's location, look, status and name to the clients and shows the station
 * through a representation while this actor is in play. Init ties the info to its station and
 * copies the station's data, which is copied anew after loading a save. Later changes of status or
 * name go through the setters, which also refresh the representation.
 */
#include "WheeledVehicles/KRDockingStationInfo.h"

#include "Buildables/KRBuildableDockingStation.h"
#include "Engine/Texture2D.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"
#include "Representation/KRVehicleDockingStationRepresentation.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDockingStationInfo )

AKRDockingStationInfo::AKRDockingStationInfo()
{
	bReplicates = true;
	// Clients receive the info however far they are from it.
	bAlwaysRelevant = true;
	SetActorEnableCollision( false );
}

void AKRDockingStationInfo::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRDockingStationInfo, mStatus );
	DOREPLIFETIME( AKRDockingStationInfo, mBuildingTag );
	// The last three are sent just once to each client, with the actor's first replication, so
	// they must be set by then. Changes made later reach no client that already has the actor.
	DOREPLIFETIME_CONDITION( AKRDockingStationInfo, mLocation, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRDockingStationInfo, mActorRepresentationTexture, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRDockingStationInfo, mDefaultRepresentationColor, COND_InitialOnly );
}

void AKRDockingStationInfo::BeginPlay()
{
	Super::BeginPlay();
	AddAsRepresentation();
}

void AKRDockingStationInfo::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	RemoveAsRepresentation();
}

bool AKRDockingStationInfo::AddAsRepresentation() { return AddAsRepresentationOfClass( UKRVehicleDockingStationRepresentation::StaticClass() ) != nullptr; }

void AKRDockingStationInfo::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	if( IsValid( mStation ) && mStation->GetInfo() == this )
	{
		CopyStationData();
	}
	else
	{
		Destroy(); // The station is gone or, in an older save, was copied from a blueprint and has two infos.
	}
}

// The station must not be null, since its data is read at once.
void AKRDockingStationInfo::Init( AKRBuildableDockingStation* station )
{
	mStation = station;
	CopyStationData();
}

void AKRDockingStationInfo::CopyStationData()
{
	mLocation = mStation->GetActorLocation();
	mActorRepresentationTexture = mStation->mActorRepresentationTexture;
	mDefaultRepresentationColor = mStation->GetDefaultRepresentationColor();
	mCompassMaterialInstance = mStation->GetDefaultCompassMaterial();
}

void AKRDockingStationInfo::SetStationStatus( EDockingStationStatus status )
{
	if( status != mStatus )
	{
		// Stored before the broadcast, so that listeners who read the status get the new one.
		// Setting the same status again notifies nobody.
		mStatus = status;
		StationStatusChangedDelegate.Broadcast( status );
		UpdateRepresentation();
	}
}

void AKRDockingStationInfo::SetActorRepresentationText( const FText& newText )
{
	mBuildingTag = newText.ToString();
	UpdateRepresentation();
}

void AKRDockingStationInfo::SetBuildingTag_Implementation( const FString& buildingTag )
{
	// A tag that differs just in case counts as unchanged: after "Ore", setting "ORE" keeps "Ore".
	if( !buildingTag.Equals( mBuildingTag, ESearchCase::IgnoreCase ) )
	{
		mBuildingTag = buildingTag;
		UpdateRepresentation();
	}
}
