// Saved paths, and who uses which path.

#include "Engine/World.h"
#include "KRPlayerNames.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRSavedWheeledVehiclePath.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

// A path counts as saved when an entry of mSavedPaths points to its target list. A null list is
// answered with null before the search, because it would otherwise match an entry whose own
// mTargetList is null.
AKRSavedWheeledVehiclePath* AKRVehicleSubsystem::FindSavedPath( const AKRDrivingTargetList* targetList ) const
{
	const auto HoldsList = [ targetList ]( const AKRSavedWheeledVehiclePath* savedPath ) { return savedPath && savedPath->mTargetList == targetList; };
	const TObjectPtr<AKRSavedWheeledVehiclePath>* const Found = targetList ? mSavedPaths.FindByPredicate( HoldsList ) : nullptr;
	return Found ? Found->Get() : nullptr;
}

void AKRVehicleSubsystem::UpdateUserCounts()
{
	for( AKRSavedWheeledVehiclePath* const SavedPath : mSavedPaths )
	{
		if( SavedPath )
		{
			SavedPath->SetUserCount( CalculateWheeledVehicleUserCount( SavedPath->mTargetList ) );
		}
	}
}

// Although const, this also writes the fresh user count into the saved entry. UpdateTargetList
// calls a list temporary only if it is neither being recorded nor saved and has no users.
void AKRVehicleSubsystem::CalculateWheeledVehiclePathStatus( const AKRDrivingTargetList* targetList, bool& out_isSaved, int32& out_numUsers ) const
{
	AKRSavedWheeledVehiclePath* const SavedPath = FindSavedPath( targetList );
	out_isSaved = SavedPath != nullptr;
	out_numUsers = CalculateWheeledVehicleUserCount( targetList );
	if( SavedPath )
	{
		SavedPath->SetUserCount( out_numUsers );
	}
}

int32 AKRVehicleSubsystem::CalculateWheeledVehicleUserCount( const AKRDrivingTargetList* targetList ) const
{
	TArray<AKRWheeledVehicleInfo*> Users;
	FindVehiclesUsingPath( targetList, Users );
	return Users.Num();
}

// Appends to out_infos without emptying it, so callers pass a fresh array. A null list has no
// users: without that test, vehicles that have no path would match it.
void AKRVehicleSubsystem::FindVehiclesUsingPath( const AKRDrivingTargetList* targetList, TArray<AKRWheeledVehicleInfo*>& out_infos ) const
{
	for( AKRWheeledVehicleInfo* const Info : mWheeledVehicles )
	{
		if( Info && targetList && Info->GetTargetList() == targetList )
		{
			out_infos.Add( Info );
		}
	}
}

// With a vehicle, this asks whether that one uses the path. With null, it asks whether anyone
// does.
bool AKRVehicleSubsystem::IsWheeledVehiclePathInUse( const AKRDrivingTargetList* targetList, const AKRWheeledVehicleInfo* info ) const
{
	TArray<AKRWheeledVehicleInfo*> Users;
	FindVehiclesUsingPath( targetList, Users );
	return info ? Users.Contains( info ) : !Users.IsEmpty();
}

void AKRVehicleSubsystem::SaveWheeledVehiclePath( const FString& name, AKRWheeledVehicleInfo* info )
{
	AKRDrivingTargetList* const TargetList = info->GetTargetList();
	// A list that is incomplete or still being recorded is refused without any message.
	if( !IsValid( TargetList ) || !TargetList->IsComplete() || TargetList->IsBeingRecorded() )
	{
		return;
	}
	AKRSavedWheeledVehiclePath* SavedPath = FindSavedPath( TargetList );
	if( SavedPath )
	{
		// Saving a list again renames its entry and moves it to the front. It is taken out before
		// the insertion below, so the list keeps a single entry. The name is not compared with
		// others here; IsPathNameTaken is the separate check.
		mSavedPaths.Remove( SavedPath );
	}
	else
	{
		SavedPath = GetWorld()->SpawnActor<AKRSavedWheeledVehiclePath>();
		SavedPath->mTargetList = TargetList;
	}
	SavedPath->mPathName = name;
	mSavedPaths.Insert( SavedPath, 0 );
	SavedPath->SetUserCount( CalculateWheeledVehicleUserCount( TargetList ) );
}

void AKRVehicleSubsystem::UnsaveWheeledVehiclePath( AKRSavedWheeledVehiclePath* savedPath )
{
	if( !IsValid( savedPath ) )
	{
		return;
	}
	mSavedPaths.RemoveSingle( savedPath );
	// Vehicles that still drive the path keep it: only the saved entry goes then. An unused list
	// is destroyed along with its entry.
	if( IsValid( savedPath->mTargetList ) && !IsWheeledVehiclePathInUse( savedPath->mTargetList, nullptr ) )
	{
		savedPath->mTargetList->Destroy();
	}
	savedPath->Destroy();
}

bool AKRVehicleSubsystem::IsPathNameTaken( const FString& name ) const
{
	return mSavedPaths.ContainsByPredicate(
		[ &name ]( const AKRSavedWheeledVehiclePath* savedPath ) { return savedPath && KRPlayerNames::AreEqual( savedPath->mPathName, name ); } );
}

// Writes distance, use and fuel figures into the shared saved entries themselves, so a call for
// another vehicle overwrites them. The results keep the order of mSavedPaths, where the latest
// saved path comes first. The vehicle info must not be null.
void AKRVehicleSubsystem::FindSavedWheeledVehiclePaths( const FString& filter, TSubclassOf<AKRWheeledVehicle> vehicleType, const AKRWheeledVehicleInfo* info,
	TArray<AKRSavedWheeledVehiclePath*>& out_savedPaths ) const
{
	const FVector VehicleLocation = info->GetVehicleLocation();
	const TSubclassOf<UKRItemDescriptor> FuelClass = info->GetCurrentFuelClass();

	for( AKRSavedWheeledVehiclePath* const SavedPath : mSavedPaths )
	{
		const AKRDrivingTargetList* const TargetList = SavedPath ? SavedPath->mTargetList.Get() : nullptr;
		const UClass* const PathType = TargetList ? TargetList->GetVehicleType().Get() : nullptr;
		// A list without points is skipped here, so the search below finds at least one distance.
		// A null vehicleType lets all vehicle types pass.
		if( !PathType || !TargetList->GetFirst() || ( vehicleType && !PathType->IsChildOf( vehicleType ) ) )
		{
			continue;
		}
		if( !KRPlayerNames::FitsFilter( SavedPath->mPathName, filter ) )
		{
			continue;
		}

		// The distance to a path is that to its nearest point, not to the line between points.
		// With points 5000 and 3000 away, it is 3000. Squares are compared, and the root is taken
		// once at the end.
		double DistanceSq = TNumericLimits<double>::Max();
		for( const AKRTargetPoint* Target = TargetList->GetFirst(); Target; Target = Target->GetNext() )
		{
			DistanceSq = FMath::Min( DistanceSq, FVector::DistSquared( VehicleLocation, Target->GetActorLocation() ) );
		}
		SavedPath->mDistanceFromVehicle = float( FMath::Sqrt( DistanceSq ) );
		SavedPath->mIsInUseByThisVehicle = IsWheeledVehiclePathInUse( TargetList, info );
		// Without a current fuel there is nothing to calculate with, and both fuel fields keep
		// their values.
		if( FuelClass )
		{
			SavedPath->mFuelConsumptionPerTrip = TargetList->CalculatePathFuelConsumption( FuelClass );
			SavedPath->mFuelType = FuelClass;
		}
		out_savedPaths.Add( SavedPath );
	}
}
