#include "Engine/DeveloperSettings.h"

#include "UObject/Class.h"

UDeveloperSettings::UDeveloperSettings(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{}

FName UDeveloperSettings::GetContainerName() const { return TEXT("Project"); }

FName UDeveloperSettings::GetCategoryName() const { return CategoryName.IsNone() ? FName(*GetClass()->GetConfigName()) : CategoryName; }

FName UDeveloperSettings::GetSectionName() const { return SectionName.IsNone() ? GetClass()->GetFName() : SectionName; }

#include UE_INLINE_GENERATED_CPP_BY_NAME(DeveloperSettings)
