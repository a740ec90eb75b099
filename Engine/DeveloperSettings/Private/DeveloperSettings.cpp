/*
 * Constructs settings objects and picks their category: CategoryName if set, otherwise the
 * configuration name of their class.
 */
#include "Engine/DeveloperSettings.h"

#include "UObject/Class.h"

UDeveloperSettings::UDeveloperSettings(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{}

FName UDeveloperSettings::GetCategoryName() const { return CategoryName.IsNone() ? FName(*GetClass()->GetConfigName()) : CategoryName; }

#include UE_INLINE_GENERATED_CPP_BY_NAME(DeveloperSettings)
