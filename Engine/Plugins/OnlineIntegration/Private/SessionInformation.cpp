/*
 * Implements the lookup of profiles in a session definition and the state of a session: its id,
 * profile, attributes and members. OpenSession comes first, as it sets the id that
 * GetConnectString requires and the definition that ApplyProfile reads. Attributes are then
 * published in batches, and listeners learn which keys are new and which were updated.
 */
#include "SessionInformation.h"

#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "GameFramework/PlayerState.h"
#include "Misc/Guid.h"
#include "OnlineSubsystem.h"
#include "SessionDefinition.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(SessionDefinition)
#include UE_INLINE_GENERATED_CPP_BY_NAME(SessionInformation)

static FString DescribeAttributeValue(const UE::Online::FSchemaVariant& Value)
{
	switch (Value.GetType())
	{
	case UE::Online::ESchemaAttributeType::Bool: return LexToString(Value.GetBoolean());
	case UE::Online::ESchemaAttributeType::Int64: return LexToString(Value.GetInt64());
	// Escaping keeps line breaks in a value from splitting the log entry.
	case UE::Online::ESchemaAttributeType::String: return Value.GetString().ReplaceCharWithEscapedChar();
	default: return FString();
	}
}

// Leaves OutProfile untouched and returns false if no profile has the name.
bool USessionDefinition::GetProfile(FName ProfileName, FSessionSettingsProfile& OutProfile) const
{
	const FSessionSettingsProfile* Found = Profiles.FindByPredicate([&](const FSessionSettingsProfile& Each) { return Each.ProfileName == ProfileName; });
	if (Found)
	{
		OutProfile = *Found;
	}
	return Found != nullptr;
}

void USessionInformation::OpenSession(USessionDefinition* InDefinition, FName InProfileName)
{
	const FGuid Guid = FGuid::NewGuid();
	// The raw bytes of a fresh GUID serve as the id.
	SessionId = UE::Online::FOnlineSessionId(UE::Online::EOnlineServices::Null, TArray<uint8>(reinterpret_cast<const uint8*>(&Guid), sizeof(Guid)));
	// Must precede ApplyProfile, which looks the profile up in Definition.
	Definition = InDefinition;
	ApplyProfile(Definition && InProfileName.IsNone() ? Definition->GetDefaultProfileName() : InProfileName);
}

FString USessionInformation::GetSessionIdString() const
{
	// Writes two digits per byte: the bytes 10 and 255 become "0aff".
	return BytesToHexLower(SessionId.GetReplicationData().GetData(), SessionId.GetReplicationData().Num());
}

FString USessionInformation::GetConnectString() const
{
	const UGameInstance* Host = GetTypedOuter<UGameInstance>();
	const UWorld* World = Host && SessionId.IsValid() ? Host->GetWorld() : nullptr;
	// Empty unless the session has an id and the world has a net driver.
	return World && World->GetNetDriver() ? FString::Printf(TEXT("%s://127.0.0.1:%d/"), *World->URL.Protocol, World->URL.Port) : FString();
}

// An unknown name, or a missing definition, keeps the previous profile and its member rule.
void USessionInformation::ApplyProfile(FName InProfileName)
{
	if (FSessionSettingsProfile Profile; Definition && Definition->GetProfile(InProfileName, Profile))
	{
		ProfileName = InProfileName;
		bAllowNewMembers = Profile.bAllowNewMembers;
	}
}

bool USessionInformation::GetCustomSetting(FName Key, FCustomOnlineSessionSetting& OutSetting) const
{
	const UE::Online::FSchemaVariant* Value = Attributes.Find(Key);
	if (Value)
	{
		OutSetting = { Key, *Value };
	}
	return Value != nullptr;
}

void USessionInformation::UpdateCustomSettings(APlayerController* PlayerController, const TArray<FCustomOnlineSessionSetting>& Settings)
{
	TArray<FName> Added, Updated;
	// Each key is looked up before it is stored, since afterwards it would always count as
	// updated. A new key that occurs twice in Settings lands in both lists, and its last value
	// remains.
	for (const FCustomOnlineSessionSetting& Setting : Settings)
	{
		(Attributes.Contains(Setting.Key) ? Updated : Added).Add(Setting.Key);
		Attributes.Add(Setting.Key, Setting.Value);
		UE_LOG(LogOnline, Verbose, TEXT("Published %s = %s"), *Setting.Key.ToString(), *DescribeAttributeValue(Setting.Value));
	}
	// Broadcasting after the loop lets listeners read the whole batch. An empty list causes no
	// event.
	if (!Added.IsEmpty())
	{
		OnAdded.Broadcast(Added);
	}
	if (!Updated.IsEmpty())
	{
		OnUpdated.Broadcast(Updated);
	}
}

// Adding a member twice leaves one entry. The player state must not be null.
void USessionInformation::AddSessionMember(APlayerState* PlayerState) { Members.AddUnique(PlayerState->GetUniqueId().GetV2()); }

void USessionInformation::RemoveSessionMember(APlayerState* PlayerState) { Members.Remove(PlayerState->GetUniqueId().GetV2()); }
