/*
 * Puts the train on the map by the place and rotation of one of its vehicles, and asks the
 * representation manager to refresh that entry on this machine.
 */
#include "Railroad/KRTrain.h"

#include "Engine/World.h"
#include "Railroad/KRLocomotive.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Representation/KRTrainRepresentation.h"

bool AKRTrain::AddAsRepresentation() { return AddAsRepresentationOfClass( UKRTrainRepresentation::StaticClass() ) != nullptr; }

FVector AKRTrain::GetRealActorLocation()
{
	// The master stands for the train. Without one, the first vehicle does, and without vehicles
	// the location is the world's origin.
	const AKRRailroadVehicle* const Vehicle = mMultipleUnitMaster ? mMultipleUnitMaster.Get() : FirstVehicle.Get();
	return Vehicle ? Vehicle->GetActorLocation() : FVector::ZeroVector;
}

FRotator AKRTrain::GetRealActorRotation()
{
	const AKRRailroadVehicle* const Vehicle = mMultipleUnitMaster ? mMultipleUnitMaster.Get() : FirstVehicle.Get();
	return Vehicle ? Vehicle->GetActorRotation() : FRotator::ZeroRotator;
}

void AKRTrain::UpdateRepresentation_Local()
{
	if( AKRActorRepresentationManager* const Manager = AKRActorRepresentationManager::Get( GetWorld() ) )
	{
		Manager->UpdateRepresentationOfActor( this );
	}
}
