#include "Online/KROnlineAccounts.h"

bool KRGetLastLoginAccountId( FString& out_accountId )
{
	out_accountId.Reset();
	return false;
}
