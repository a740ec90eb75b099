#pragma once

#include "Subsystems/GameInstanceSubsystem.h"
#include "KRSessionGameSubsystem.generated.h"

class UKRSessionInformationModel;

/** Keeps what the user interface shows of the session, through all maps. */
UCLASS()
class TESSELLARIS_API UKRSessionGameSubsystem : public UGameInstanceSubsystem
{
	GENERATED_BODY()

public:
	/** Null where nobody looks. */
	UKRSessionInformationModel* GetSessionInformationModel() const { return mSessionInfoModel; }

private:
	UPROPERTY( Transient )
	TObjectPtr<UKRSessionInformationModel> mSessionInfoModel;
};
