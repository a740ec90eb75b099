/*
 * Finds the input action that the settings assign to a gameplay tag. If there is none, it reports
 * the tag in the log and on the screen and returns null, which the caller has to handle.
 */
#include "Input/KREnhancedInputComponent.h"

#include "Engine/Engine.h"
#include "GameFramework/PlayerInput.h"
#include "Settings/KRInputSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KREnhancedInputComponent )

const UInputAction* UKREnhancedInputComponent::FindActionOrReport( const FGameplayTag& tag ) const
{
	if( const UInputAction* const Action = GetDefault<UKRInputSettings>()->GetInputActionForTag( tag ) )
	{
		return Action;
	}

	const FString Message = FString::Printf(
		TEXT( "UKREnhancedInputComponent::BindActionByTag - Unable to find UInputAction associated with GameplayTag: \"%s\"" ), *tag.ToString() );
	UE_LOG( LogInput, Error, TEXT( "%s" ), *Message );
	// The log entry does not depend on GEngine, so the error is recorded even without an engine to
	// draw it.
	if( GEngine )
	{
		// With the component as the key, each component takes up one line of the screen.
		GEngine->AddOnScreenDebugMessage( static_cast<uint64>( reinterpret_cast<UPTRINT>( this ) ), 5.f, FColor::Red, Message );
	}
	return nullptr;
}
