#pragma once

#include "MVVMViewModelBase.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "KRSessionGameSubsystem.generated.h"

class UKRSessionInformationModel;
class ULocalUserInfo;
class USessionInformation;

/** Creates a session information model for each session that the game travels to, and keeps it across the map change. */
UCLASS()
class TESSELLARIS_API UKRSessionGameSubsystem : public UGameInstanceSubsystem
{
	GENERATED_BODY()

public:
	void Initialize( FSubsystemCollectionBase& collection ) override;

	/** Returns the model of the current session, or null if the game is in none. */
	UKRSessionInformationModel* GetSessionInformationModel() const { return mSessionInfoModel; }

private:
	UFUNCTION()
	void FirstLocalUserInfoCreated( ULocalUserInfo* user );
	UFUNCTION()
	void AboutToTravel( USessionInformation* sessionInformation );
	void OnPendingSessionMigrationChanged( UObject* onlineState, UE::FieldNotification::FFieldId field );
	/** Drops the model when the first local user has left its session. */
	void GameSessionChanged( UObject* user, UE::FieldNotification::FFieldId field );

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Session", meta=(AllowPrivateAccess=true) )
	TObjectPtr<UKRSessionInformationModel> mSessionInfoModel;

	UPROPERTY( Transient )
	TObjectPtr<ULocalUserInfo> mFirstLocalUser;
};
