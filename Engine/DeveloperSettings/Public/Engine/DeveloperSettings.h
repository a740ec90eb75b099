#pragma once

#include "UObject/Object.h"
#include "DeveloperSettings.generated.h"

/** Settings of a part of the game, read from configuration into the default object of their class: GetDefault<UMySettings>(). */
UCLASS(Abstract)
class DEVELOPERSETTINGS_API UDeveloperSettings : public UObject
{
	GENERATED_BODY()

public:
	UDeveloperSettings(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** Where an editor would show them. */
	virtual FName GetCategoryName() const;

protected:
	FName CategoryName;
	FName SectionName;
};
