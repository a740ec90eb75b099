#pragma once

#include "Internationalization/Text.h"
#include "UObject/NameTypes.h"

/** Writes to a named listing of messages for content authors. A shell: there is no window, so the messages go to the log, under the listing's name. */
class CORE_API FMessageLog
{
public:
	FMessageLog(const FName& InLogName)
		: LogName(InLogName)
	{}

	void Error(const FText& InMessage) const;
	void Warning(const FText& InMessage) const;
	void Info(const FText& InMessage) const;

private:
	FName LogName;
};
