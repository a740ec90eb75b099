#pragma once

#include "Misc/CoreMiscDefines.h"
#include "Online/CoreOnline.h"

namespace UE::Online
{

	/** How far a user has got with his login to a service. */
	enum class ELoginStatus : uint8
	{
		NotLoggedIn,
		UsingLocalProfile,
		LoggedInReducedFunctionality,
		LoggedIn,
	};

	/** The account with which a user of this machine uses a service. */
	struct FAccountInfo
	{
		FAccountId AccountId;
		FPlatformUserId PlatformUserId;
		ELoginStatus LoginStatus = ELoginStatus::NotLoggedIn;
	};

} // namespace UE::Online
