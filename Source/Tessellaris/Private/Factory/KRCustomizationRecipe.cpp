/*
 * Reads the descriptor of a customization recipe from the class defaults, so no recipe object has
 * to be created; a null class gives no descriptor, and no descriptor gives a menu priority of 0.
 */
#include "Factory/KRCustomizationRecipe.h"

#include "Factory/KRFactoryCustomizationDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCustomizationRecipe )

TSubclassOf<UKRFactoryCustomizationDescriptor> UKRCustomizationRecipe::GetCustomizationDescriptor( TSubclassOf<UKRCustomizationRecipe> inClass )
{
	return inClass ? inClass.GetDefaultObject()->mCustomizationDesc.Get() : nullptr;
}

float UKRCustomizationRecipe::GetCustomizationDescMenuPriority( TSubclassOf<UKRCustomizationRecipe> inClass )
{
	UClass* const Descriptor = GetCustomizationDescriptor( inClass );
	return Descriptor ? UKRItemDescriptor::GetMenuPriority( Descriptor ) : 0.f;
}
