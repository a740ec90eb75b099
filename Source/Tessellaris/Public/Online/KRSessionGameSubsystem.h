#pragma once

#include "Subsystems/GameInstanceSubsystem.h"
#include "KRSessionGameSubsystem.generated.h"

class UKRSessionInformationModel;

/** Keeps the session information that the user interface shows, across map changes. */
UCLASS()
class TESSELLARIS_API UKRSessionGameSubsystem : public UGameInstanceSubsystem
{
	GENERATED_BODY()

public:
	/** Returns the session information model, or null if none was created. */
	UKRSessionInformationModel* GetSessionInformationModel() const { return mSessionInfoModel; }

private:
	UPROPERTY( Transient )
	TObjectPtr<UKRSessionInformationModel> mSessionInfoModel;
};
