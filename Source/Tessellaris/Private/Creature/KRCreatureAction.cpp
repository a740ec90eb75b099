#include "Creature/KRCreatureAction.h"

#include "Creature/KRCreatureController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureAction )

bool UKRCreatureAction::InitializeAction( AController* controller, APawn* pawn )
{
	if( !HasBeenInitialized() )
	{
		mCreatureController = Cast<AKRCreatureController>( controller );
		mCreature = Cast<AKRCreature>( pawn );
		if( !mCreature.IsValid() )
		{
			return false;
		}
	}
	return Super::InitializeAction( controller, pawn );
}

bool UKRCreatureAction::ExecuteMainAction()
{
	if( mCreatureController.IsValid() )
	{
		mCreatureController->SetCurrentAction( this );
	}
	return Super::ExecuteMainAction();
}

void UKRCreatureAction::InternalActionCleanup( bool success )
{
	Super::InternalActionCleanup( success );
	if( mCreatureController.IsValid() )
	{
		mCreatureController->SetCurrentAction( nullptr );
	}
}
