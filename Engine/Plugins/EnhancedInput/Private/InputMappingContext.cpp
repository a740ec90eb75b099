/*
 * Reads the optional player settings of key mappings, compares mappings, and appends new ones to a
 * context.
 */
#include "InputMappingContext.h"

#include "InputAction.h"
#include "InputModifiers.h"
#include "PlayerMappableKeySettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(EnhancedActionKeyMapping)
#include UE_INLINE_GENERATED_CPP_BY_NAME(InputMappingContext)
#include UE_INLINE_GENERATED_CPP_BY_NAME(PlayerMappableKeySettings)

FName FEnhancedActionKeyMapping::GetMappingName() const { return PlayerMappableKeySettings ? PlayerMappableKeySettings->Name : FName(); }

const FText& FEnhancedActionKeyMapping::GetDisplayName() const
{
	return PlayerMappableKeySettings ? PlayerMappableKeySettings->DisplayName : FText::GetEmpty();
}

bool FEnhancedActionKeyMapping::operator==(const FEnhancedActionKeyMapping& Other) const
{
	// Triggers and modifiers compare as pointers, so separate instances with the same settings
	// make two mappings unequal.
	return Action == Other.Action && Key == Other.Key && GetMappingName() == Other.GetMappingName() && Triggers == Other.Triggers
		&& Modifiers == Other.Modifiers;
}

FEnhancedActionKeyMapping& UInputMappingContext::MapKey(const UInputAction* Action, FKey ToKey)
{
	// The reference points into the array, so finish with it before the next call, which may move
	// the elements.
	FEnhancedActionKeyMapping& Mapping = Mappings.AddDefaulted_GetRef();
	Mapping.Action = Action;
	Mapping.Key = ToKey;
	return Mapping;
}
