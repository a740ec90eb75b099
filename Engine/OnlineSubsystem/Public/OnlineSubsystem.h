#pragma once

#include "CoreMinimal.h"

ENGINE_API DECLARE_LOG_CATEGORY_EXTERN(LogOnline, Log, All);

/** How the overlay shows a web page. */
struct FShowWebUrlParams
{};

/** The overlay that a platform draws over the game. */
class IOnlineExternalUI
{
public:
	virtual ~IOnlineExternalUI() = default;
	virtual bool ShowWebURL(const FString& Url, const FShowWebUrlParams& ShowParams) = 0;
};
using IOnlineExternalUIPtr = TSharedPtr<IOnlineExternalUI>;

/** The services of the platform on which the game runs. There are none unless a test installs them. */
class ENGINE_API IOnlineSubsystem
{
public:
	virtual ~IOnlineSubsystem() = default;

	/** Returns the default subsystem, or null. */
	static IOnlineSubsystem* Get() { return Installed; }

	virtual IOnlineExternalUIPtr GetExternalUIInterface() const = 0;

private:
	static IOnlineSubsystem* Installed;
};
