/*
 * Resolves an option type to the value controller class configured for it and loads that class
 * synchronously; an option type without an entry and an unset soft pointer both give null.
 */
#include "Settings/KROptionsSettings.h"

#include "InputAction.h"
#include "Settings/KRDynamicOptionsRow.h"
#include "Settings/KROptionsValueController.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KROptionsSettings )

UClass* UKROptionsSettings::LoadValueControllerClass( EOptionType optionType ) const
{
	const TSoftClassPtr<UKROptionsValueController>* const Class = mOptionTypeWidgetsClasses.Find( optionType );
	return Class ? LoadValueControllerClass( *Class ) : nullptr;
}

UClass* UKROptionsSettings::LoadValueControllerClass( const TSoftClassPtr<UKROptionsValueController>& controllerClass )
{
	return controllerClass.LoadSynchronous();
}
