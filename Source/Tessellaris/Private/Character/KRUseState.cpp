/*
 * Reads the traits of a use state from its class default object, so an instance is made only for
 * states that want additional data.
 */
#include "Character/KRUseState.h"

#include "Components/PrimitiveComponent.h"
#include "UObject/Package.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRUseState )

bool UKRUseState::CanUseInState( TSubclassOf<UKRUseState> state )
{
	UClass* const Class = state;
	return IsValid( Class ) && Class->GetDefaultObject<UKRUseState>()->mIsUsableState;
}

void FUseState::SetUseState( TSubclassOf<UKRUseState> newState )
{
	UClass* const Class = newState;
	// Setting the same class again keeps the existing AdditionalData and its contents.
	if( Class == State.Get() )
	{
		return;
	}
	State = newState;
	AdditionalData = nullptr;
	if( IsValid( Class ) && Class->GetDefaultObject<UKRUseState>()->mWantAdditonalData )
	{
		AdditionalData = NewObject<UKRUseState>( GetTransientPackage(), Class );
	}
}
