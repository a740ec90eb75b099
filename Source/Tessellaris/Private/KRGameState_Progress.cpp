#include "KRGameState.h"

#include "KRLogCategories.h"
#include "Progression/KRProjectAssembly.h"
#include "Progression/KRSchematicManager.h"

void AKRGameState::ItemPickedUp( TSubclassOf<UKRItemDescriptor> itemClass )
{
	if( UKRItemDescriptor::RememberPickUp( itemClass ) )
	{
		// TODO(Progression): for a new item class, let the research manager update its unlocked research trees.
		mPickedUpItems.AddUnique( itemClass );
	}
}

bool AKRGameState::IsItemEverPickedUp( TSubclassOf<UKRItemDescriptor> itemClass ) const { return mPickedUpItems.Contains( itemClass ); }

bool AKRGameState::IsCustomizerRecipeUnlocked() const
{
	return mSchematicManager && mSchematicManager->IsSchematicPurchased( mUnlockCustomizerSchematic.LoadSynchronous() );
}

void AKRGameState::SetProjectAssembly( AKRProjectAssembly* assembly )
{
	if( !HasAuthority() )
	{
		return;
	}
	// A load has restored the pointer before the assembly begins play and reports itself.
	if( IsValid( assembly ) && IsValid( mProjectAssembly ) && assembly != mProjectAssembly )
	{
		UE_LOG( LogGame, Error, TEXT( "More than 1 Project Assembly actor exists: \"%s\" and \"%s\"" ), *mProjectAssembly->GetName(), *assembly->GetName() );
		return;
	}
	mProjectAssembly = assembly;
}
