#include "WheeledVehicles/KRDrivingTargetList.h"

#include "Components/SplineComponent.h"
#include "Map/KRMinimapCaptureActor.h"
#include "Net/UnrealNetwork.h"
#include "Representation/KRActorRepresentation.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRDrivingTargetList)

AKRDrivingTargetList::AKRDrivingTargetList()
{
	bReplicates = true;
	bAlwaysRelevant = true;
}

void AKRDrivingTargetList::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRDrivingTargetList, mFirst );
	DOREPLIFETIME( AKRDrivingTargetList, mLast );
	DOREPLIFETIME( AKRDrivingTargetList, mVehicleType );
	DOREPLIFETIME( AKRDrivingTargetList, mIsPathVisible );
	DOREPLIFETIME( AKRDrivingTargetList, mIsTemporary );
	DOREPLIFETIME( AKRDrivingTargetList, mTargetCount );
	DOREPLIFETIME( AKRDrivingTargetList, mPathFuelConsumption );
}

// TODO(WheeledVehicles): the life cycle, the chain, the stations and the path.
void AKRDrivingTargetList::BeginPlay() { Super::BeginPlay(); }
void AKRDrivingTargetList::EndPlay( const EEndPlayReason::Type endPlayReason ) { Super::EndPlay( endPlayReason ); }
void AKRDrivingTargetList::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) {}
AKRTargetPoint* AKRDrivingTargetList::GetNextTarget( const AKRTargetPoint* target ) const { return nullptr; }
AKRTargetPoint* AKRDrivingTargetList::FindPreviousTarget( const AKRTargetPoint* target ) const { return nullptr; }
AKRTargetPoint* AKRDrivingTargetList::FindTargetByIndex( int32 index ) const { return nullptr; }
int32 AKRDrivingTargetList::FindTargetIndex( const AKRTargetPoint* target ) const { return INDEX_NONE; }
int32 AKRDrivingTargetList::CountTargets() const { return 0; }
int32 AKRDrivingTargetList::CalculateTargetCount() { return 0; }
bool AKRDrivingTargetList::IsComplete() const { return false; }
bool AKRDrivingTargetList::IsNearingStation( const AKRTargetPoint* target, const AKRBuildableDockingStation* station, int32 steps ) const { return false; }
AKRTargetPoint* AKRDrivingTargetList::FindBestTarget( const AActor* actor, float maxAngle, float maxDistance ) const { return nullptr; }
void AKRDrivingTargetList::InsertItem( AKRTargetPoint* target, AKRTargetPoint* after ) {}
void AKRDrivingTargetList::RemoveItem( AKRTargetPoint* target ) {}
void AKRDrivingTargetList::SetLoadedChain( AKRTargetPoint* first, AKRTargetPoint* last ) {}
void AKRDrivingTargetList::SetPathVisible( bool isVisible ) {}
void AKRDrivingTargetList::AddToTouchedStations( AKRWheeledVehicle* vehicle ) const {}
void AKRDrivingTargetList::RemoveFromTouchedStations( AKRWheeledVehicle* vehicle ) const {}
bool AKRDrivingTargetList::CleanUpDockingTargets( const AKRBuildableDockingStation* station ) { return false; }
void AKRDrivingTargetList::OnRep_IsPathVisible() {}
void AKRDrivingTargetList::CreatePath() {}
void AKRDrivingTargetList::DestroyLocalActors() {}
void AKRDrivingTargetList::DestroyPath_Server() {}
void AKRDrivingTargetList::SetPathFuelConsumption( float energy ) {}
float AKRDrivingTargetList::CalculatePathFuelConsumption( TSubclassOf<UKRItemDescriptor> fuelClass ) const { return 0.f; }
float AKRDrivingTargetList::CalculateFuelConsumptionRate( TSubclassOf<UKRItemDescriptor> fuelClass ) const { return 0.f; }
void AKRDrivingTargetList::GetMapData( float displaySize, int32 numberOfPoints, FDrivingTargetListMapData& out_data ) {}
