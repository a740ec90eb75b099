#pragma once

#include "EnhancedInputComponent.h"
#include "GameplayTagContainer.h"
#include "KREnhancedInputComponent.generated.h"

/** The game's input component. Code binds its handlers by gameplay tag, and so never names an input action asset. */
UCLASS( config=Input )
class TESSELLARIS_API UKREnhancedInputComponent : public UEnhancedInputComponent
{
	GENERATED_BODY()

public:
	/**
	 * Binds a member function to an event of the tag's action. The function takes the action's value, the action's instance, or nothing, and its object
	 * is held weakly. A tag without an action binds nothing, and is reported in the log and on the screen.
	 */
	template<class UserClass, class MethodType>
	void BindActionByTag( const FGameplayTag& tag, ETriggerEvent triggerEvent, UserClass* object, MethodType method )
	{
		if( const UInputAction* const Action = FindActionOrReport( tag ) )
		{
			BindAction( Action, triggerEvent, object, method );
		}
	}

private:
	const UInputAction* FindActionOrReport( const FGameplayTag& tag ) const;
};
