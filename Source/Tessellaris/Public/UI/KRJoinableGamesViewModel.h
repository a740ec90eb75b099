#pragma once

#include "UI/KRGenericListModel.h"
#include "KRJoinableGamesViewModel.generated.h"

class APlayerController;
class UGameInstance;
class UKRSessionInformationModel;
class ULocalUserInfo;
class UOnlineFriend;
class USessionInformation;
struct FSessionJoinParams;

/** The friends in one session, and the model that shows it. */
USTRUCT()
struct TESSELLARIS_API FOnlineSessionInfoCache
{
	GENERATED_BODY()

	UPROPERTY()
	TSet<TObjectPtr<UOnlineFriend>> Friends;

	UPROPERTY()
	TObjectPtr<UKRSessionInformationModel> SessionInfoModel;
};

/** Lists the sessions in which the local user's friends are, each with a session information model, and joins games that the user names. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRJoinableGamesViewModel : public UKRGenericListModel
{
	GENERATED_BODY()

public:
	/** Follows the friends of a user from now on. An invalid user is ignored. */
	UFUNCTION( BlueprintCallable, Category = "Session" )
	void SetLocalUser( ULocalUserInfo* localUser );

	/** Joins by session id or by network address. A failure is the gameplay event Online.Error.FindSessionFailure. Needs a local user. */
	UFUNCTION( BlueprintCallable, Category = "Session" )
	void JoinCustomGame( APlayerController* playerController, const FString& sessionIdStr );

protected:
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Session" )
	TObjectPtr<ULocalUserInfo> mLocalUser;

private:
	void FriendAdded( UOnlineFriend* onlineFriend );
	void FriendRemoved( UOnlineFriend* onlineFriend );
	void FriendGameSessionChanged( UObject* object, UE::FieldNotification::FFieldId field );
	/** Moves a friend to a session or to none, and adds and removes rows to match. */
	void UpdateFriendSession( UOnlineFriend* onlineFriend, USessionInformation* session );
	void RemoveFriendFromSession( UOnlineFriend* onlineFriend, USessionInformation* session );

	UGameInstance* GetUserGameInstance() const;
	void JoinByAddress( APlayerController* playerController, const FString& address );
	void StartJoining( const FSessionJoinParams& params ) const;
	void ReportJoinError( const TCHAR* message ) const;

	/** Holds a session exactly while a friend is in it. */
	UPROPERTY( Transient )
	TMap<TObjectPtr<USessionInformation>, FOnlineSessionInfoCache> mJoinableOnlineSessions;

	UPROPERTY( Transient )
	TMap<TObjectPtr<UOnlineFriend>, TObjectPtr<USessionInformation>> mFriendSessionMap;
};
