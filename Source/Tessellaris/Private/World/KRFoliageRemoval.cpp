/*
 * Turns a loaded actor's removed instances into plain locations, passes them to the foliage
 * removal subsystem under the actor's foliage type name, and then destroys the actor.
 */
#include "World/KRFoliageRemoval.h"

#include "World/KRFoliageRemovalSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFoliageRemoval )

void AKRFoliageRemoval::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	for( const FRemovedInstance& Instance : mRemovedInstances.Items )
	{
		mRemovalLocations.Add( Instance.Transform.GetLocation() );
	}
	mRemovedInstances.Items.Empty();

	AKRFoliageRemovalSubsystem* const Subsystem = AKRFoliageRemovalSubsystem::Get( GetWorld() );
	check( Subsystem );
	Subsystem->RecordUnregisteredRemovalLocations( mRemovalLocations, mFoliageTypeName );
	Destroy();
}
