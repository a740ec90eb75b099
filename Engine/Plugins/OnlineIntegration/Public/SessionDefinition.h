#pragma once

#include "Engine/DataAsset.h"
#include "SessionDefinition.generated.h"

/** A named set of settings for a session. */
USTRUCT(BlueprintType)
struct ONLINEINTEGRATION_API FSessionSettingsProfile
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category = "Session")
	FName ProfileName;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category = "Session")
	bool bAllowNewMembers = true;
};

/** A kind of session, with the profiles among which its host can choose. */
UCLASS(BlueprintType)
class ONLINEINTEGRATION_API USessionDefinition : public UPrimaryDataAsset
{
	GENERATED_BODY()

public:
	/** Returns false, and leaves OutProfile unchanged, if there is no profile of that name. */
	bool GetProfile(FName ProfileName, FSessionSettingsProfile& OutProfile) const;
	FName GetDefaultProfileName() const { return DefaultProfileName; }

private:
	UPROPERTY(EditAnywhere, Category = "Session")
	FName DefaultProfileName;

	UPROPERTY(EditAnywhere, Category = "Session")
	TArray<FSessionSettingsProfile> Profiles;
};
