/*
 * Records which mapping contexts the player may customise and which key the player chose for a
 * mapping name. Registration has to come first, because MapPlayerKey checks the name against the
 * registered contexts.
 */
#include "UserSettings/EnhancedInputUserSettings.h"

#include "InputMappingContext.h"
#include "NativeGameplayTags.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(EnhancedInputUserSettings)

UE_DEFINE_GAMEPLAY_TAG_STATIC(NoMatchingMappingsTag, "InputUserSettings.FailureReasons.NoMatchingMappings");

bool UEnhancedInputUserSettings::RegisterInputMappingContext(const UInputMappingContext* IMC)
{
	if (!IMC || IsMappingContextRegistered(IMC))
	{
		return false;
	}
	RegisteredMappingContexts.Add(IMC);
	return true;
}

void UEnhancedInputUserSettings::MapPlayerKey(const FMapPlayerKeyArgs& InArgs, FGameplayTagContainer& FailureReason)
{
	const auto HasName = [&InArgs](const FEnhancedActionKeyMapping& Mapping) { return Mapping.GetMappingName() == InArgs.MappingName; };
	const auto ContextHasName = [&HasName](const UInputMappingContext* Context) { return Context->GetMappings().ContainsByPredicate(HasName); };
	if (!InArgs.MappingName.IsNone() && RegisteredMappingContexts.ContainsByPredicate(ContextHasName))
	{
		// The key replaces an earlier one for this name, and reaches the active mappings at the
		// next rebuild, which is not requested here.
		PlayerMappedKeys.Add(InArgs.MappingName, InArgs.NewKey);
	}
	else
	{
		// The container is only added to, so tags from earlier calls stay in it.
		FailureReason.AddTag(NoMatchingMappingsTag);
	}
}
