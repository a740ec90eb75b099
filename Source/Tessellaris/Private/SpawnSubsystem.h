#pragma once

#include "Engine/World.h"
#include "KRLogCategories.h"
#include "UObject/SoftObjectPtr.h"

/** Makes one of the world's subsystems for its owner, unless it is there. A class that is none of T is a fault in the configuration and ends the server. */
template<class T, class BaseType>
void SpawnSubsystemFor( AActor* owner, const TCHAR* ownerName, TObjectPtr<T>& out_spawnedSubsystem, const TSoftClassPtr<BaseType>& spawnClass, FName spawnName )
{
	if( out_spawnedSubsystem )
	{
		UE_LOG( LogGame, Error, TEXT( "%s::SpawnSubsystem failed for '%s', already spawned or loaded." ), ownerName, *spawnName.ToString() );
		return;
	}
	if( spawnClass.IsNull() )
	{
		UE_LOG( LogGame, Error, TEXT( "%s::SpawnSubsystem failed for '%s', no class given." ), ownerName, *spawnName.ToString() );
		return;
	}
	FActorSpawnParameters Parameters;
	Parameters.Name = spawnName;
	Parameters.Owner = owner;
	out_spawnedSubsystem = CastChecked<T>(
		owner->GetWorld()->SpawnActor( spawnClass.LoadSynchronous(), nullptr, nullptr, Parameters ), ECastCheckedType::NullAllowed );
	check( out_spawnedSubsystem );
}
