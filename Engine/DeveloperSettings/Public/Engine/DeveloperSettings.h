#pragma once

#include "UObject/Object.h"
#include "DeveloperSettings.generated.h"

/** Settings of a part of the game. The configuration sets them in the default object of their class, which GetDefault<UMySettings>() returns. */
UCLASS(Abstract)
class DEVELOPERSETTINGS_API UDeveloperSettings : public UObject
{
	GENERATED_BODY()

public:
	UDeveloperSettings(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** Returns the category under which an editor shows the settings. */
	virtual FName GetCategoryName() const;

protected:
	FName CategoryName;
	FName SectionName;
};
