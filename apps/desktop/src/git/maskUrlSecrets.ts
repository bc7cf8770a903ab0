/** Hides passwords and tokens in the addresses of a text. Over HTTP, the user name may be the token too. */
export const maskUrlSecrets = (text: string): string =>
  text.replace(
    /(https?)?:\/\/([^\s/:]*:[^\s']*|[^\s/']*)@/gi,
    (whole, http: string | undefined, login: string) => {
      const hasPassword = login.includes(':');
      if (http) return `${http}://${hasPassword ? '***:***' : '***'}@`;
      return hasPassword ? `://${login.split(':')[0]}:***@` : whole;
    },
  );
