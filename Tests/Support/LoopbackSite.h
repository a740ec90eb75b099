#pragma once

#include "CoreMinimal.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <poll.h>
#include <string>
#include <sys/socket.h>
#include <unistd.h>

/** Takes HTTP requests on loopback. */
class FLoopbackSite
{
public:
	FLoopbackSite()
	{
		setenv("no_proxy", "127.0.0.1", 1);
		sockaddr_in Address = { AF_INET, 0, { htonl(INADDR_LOOPBACK) } };
		socklen_t Size = sizeof(Address);
		const timeval Patience = { 20, 0 };
		setsockopt(Socket, SOL_SOCKET, SO_RCVTIMEO, &Patience, sizeof(Patience));
		EXPECT_EQ(bind(Socket, reinterpret_cast<sockaddr*>(&Address), Size), 0);
		listen(Socket, 1);
		getsockname(Socket, reinterpret_cast<sockaddr*>(&Address), &Size);
		Host = FString::Printf(TEXT("http://127.0.0.1:%d"), int32(ntohs(Address.sin_port)));
		URL = Host + TEXT("/page");
	}
	~FLoopbackSite() { close(Socket); }

	/** Returns whether somebody has connected and waits for an answer. */
	bool HasRequest() const
	{
		pollfd Incoming = { Socket, POLLIN, 0 };
		return poll(&Incoming, 1, 100) > 0;
	}

	/** Waits for a request that ends with the given text, answers it and returns it. */
	std::string Answer(const char* RequestEnd, const std::string& Response) const
	{
		const int Connection = accept(Socket, nullptr, nullptr);
		std::string Request;
		for (char Byte; !Request.ends_with(RequestEnd) && read(Connection, &Byte, 1) == 1;)
		{
			Request += Byte;
		}
		send(Connection, Response.data(), Response.size(), MSG_NOSIGNAL);
		close(Connection);
		return Request;
	}

	/** Without a path. */
	FString Host;
	FString URL;

private:
	const int Socket = socket(AF_INET, SOCK_STREAM, 0);
};
