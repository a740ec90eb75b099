/*
 * Grants one schematic while creative mode is on, and only where the game state has authority. It
 * subscribes to changes of the mode when play begins.
 */
#include "CreativeTools.h"

#include "Engine/World.h"
#include "KRGameState.h"
#include "Progression/KRSchematicManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( CreativeTools )

void UCreativeTools::OnWorldBeginPlay( UWorld& world )
{
	AKRGameState* const GameState = world.GetGameState<AKRGameState>();
	if( GameState && GameState->HasAuthority() )
	{
		GameState->mOnCreativeModeEnabledChanged.AddUObject( this, &UCreativeTools::OnCreativeModeChanged );
		// The delegate reports only later changes, so a mode that is already on is handled here.
		OnCreativeModeChanged( GameState->IsCreativeModeEnabled() );
	}
}

void UCreativeTools::OnCreativeModeChanged( bool isEnabled )
{
	AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() );
	if( isEnabled && Schematics && mSchematic && !Schematics->IsSchematicPurchased( mSchematic ) )
	{
		Schematics->GiveAccessToSchematic( mSchematic, nullptr );
	}
}
